/** A post or hazard as the backend lists it. Which fields it has depends on who made it, and nothing in them can be trusted. */
export type FeedRecord = Readonly<Record<string, unknown>>;

/** `mediaBundle.videoUrl` reads inside a record. */
function read(record: FeedRecord, field: string): unknown {
  const [first, inner] = field.split('.');
  const value = record[first!];
  return inner ? (value as FeedRecord | null | undefined)?.[inner] : value;
}

export const isPresent = (value: unknown) => value !== undefined && value !== null && value !== '';

export const valuesOf = (record: FeedRecord, fields: readonly string[]): unknown[] => fields.map((field) => read(record, field));

/** Two ways to choose among the fields that may carry the same thing. Zero and false are values only to the second. */
export const firstSet = (record: FeedRecord, fields: readonly string[]) => valuesOf(record, fields).find(Boolean);
export const firstPresent = (record: FeedRecord, fields: readonly string[]) => valuesOf(record, fields).find(isPresent);

/** What can be shown as text; anything else is no text. */
export const asText = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '');

export const asCount = (value: unknown): number => {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
};

/** The first set field as text, or an empty one. */
export const textOf = (record: FeedRecord, ...fields: string[]): string => asText(firstSet(record, fields));

export const postId = (post: FeedRecord) => textOf(post, 'postId', 'id');
export const hazardId = (hazard: FeedRecord) => textOf(hazard, 'hazardId', 'id');

/** Whether a hazard was seen by the Eye rather than reported by a driver. */
export const keIsKorvelReport = (hazard: FeedRecord): boolean =>
  hazard['source'] === 'korvel_eye' ||
  hazard['reportType'] === 'korvel_eye' ||
  hazard['verifiedByKorvelEye'] === true ||
  hazard['createdByKorvelEye'] === true;
