/** Who may be heard above whom; the first that holds focus wins. */
const PRIORITY = ['emergency', 'call', 'navigation', 'korvel_eye', 'music'];

export const NORMAL = 1;
const DUCKED = 0.25;

export interface AudioPreferences {
  duckDirections?: boolean;
  duckEye?: boolean;
}

export const winnerOf = (held: ReadonlySet<string>): string | undefined => PRIORITY.find((type) => held.has(type));

/** The music's volume while others speak; undefined leaves it as it is. */
export function musicVolume(held: ReadonlySet<string>, { duckDirections, duckEye }: AudioPreferences): number | undefined {
  switch (winnerOf(held)) {
    case 'emergency':
      return 0;
    case 'call':
    case 'korvel_eye':
      return duckEye === false ? undefined : 0;
    case 'navigation':
      return duckDirections === false ? undefined : DUCKED;
    default:
      return NORMAL;
  }
}

/** A playlist by its place, a number word or its name. */
export function playlistFor<T extends { name?: string }>(playlists: T[], asked: unknown): T | undefined {
  const text = String(asked).toLowerCase().trim();
  if (/^\d+$/.test(text)) return playlists[Math.max(1, Number(text)) - 1];
  const place = [/^(one|first)$/, /^(two|second)$/, /^(three|third)$/].findIndex((word) => word.test(text));
  return place >= 0 ? playlists[place] : playlists.find(({ name }) => name?.toLowerCase() === text);
}
