import { distanceBetween } from '../../lib/geo.ts';
import type { RemotePhone } from './remote-phone.ts';
import type { Reading, Track } from './track.ts';

/** A line that the driver heard, or began to hear. */
export interface Heard {
  text: string;
  /** Simulated time, ms since 1970. */
  time: number;
  position: Reading | null;
  /** Something cut it off. */
  cut: boolean;
}

/** A moment of a drive: seconds and metres since its start, and where that was. */
export interface Moment {
  at: number;
  metres: number;
  position: Reading;
}

export interface DriveOptions<Name extends string> {
  /** Elements whose texts to note whenever they change, by a name for each. */
  watch?: Record<Name, string>;
  /** Called after each reading; the drive ends early when it answers false. */
  each?: (moment: Moment) => unknown;
  /** Times real time; as fast as possible unless given. */
  speed?: number;
}

export interface Drive<Name extends string> {
  heard: Array<Moment & { text: string; cut: boolean }>;
  /** What the driver read in each watched element, with the moment at which it came up. */
  read: Record<Name, Array<Moment & { text: string }>>;
}

export async function playTrack<Name extends string = never>(
  phone: RemotePhone,
  lines: Heard[],
  track: Track,
  { watch = {} as Record<Name, string>, each, speed }: DriveOptions<Name> = {},
): Promise<Drive<Name>> {
  const names = Object.keys(watch) as Name[];
  const read = Object.fromEntries(names.map((name) => [name, []])) as unknown as Drive<Name>['read'];
  const firstLine = lines.length;
  // A part of a track begins at once.
  const start = (await phone.now()) - (track[0]?.at ?? 0) * 1000;
  const moments: Moment[] = [];

  for (const [i, { at, ...position }] of track.entries()) {
    const before = moments.at(-1);
    const driven = before ? distanceBetween(before.position.lat, before.position.lng, position.lat, position.lng) : 0;
    const moment = { at, metres: (before?.metres ?? 0) + driven, position };
    moments.push(moment);
    const texts = await phone.drive(position, start + (track[i + 1]?.at ?? at + 1) * 1000, Object.values(watch), speed);
    names.forEach((name, n) => {
      const text = texts[n]!;
      if (read[name].at(-1)?.text !== text) read[name].push({ ...moment, text });
    });
    if ((await each?.(moment)) === false) break;
  }
  const momentOf = (time: number) => moments.findLast(({ at }) => start + at * 1000 <= time) ?? moments[0]!;
  const heard = lines.slice(firstLine).map(({ text, cut, time }) => ({ ...momentOf(time), at: (time - start) / 1000, text, cut }));
  return { heard, read };
}
