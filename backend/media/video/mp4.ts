import { type Box, boxesIn as boxesOf, kindOfTrack, type Part, samplesIn } from '../../../lib/media/mp4.ts';
import { boundedCount } from './bits.ts';
import { AVC, HEVC, type ParameterSets } from './frame-sizes.ts';

/** How phones film. Players find further sizes among the frames themselves. */
const KINDS: Record<string, { settings: string; sets: ParameterSets }> = {
  avc1: { settings: 'avcC', sets: AVC },
  avc3: { settings: 'avcC', sets: AVC },
  hvc1: { settings: 'hvcC', sets: HEVC },
  hev1: { settings: 'hvcC', sets: HEVC },
};
/** What stands before the settings in the description of a track's frames. */
const DESCRIPTION_BYTES = 78;
/** Decoders begin a new part at these bytes, wherever they find them; a phone never writes them inside of one. */
const BEGINNING = Buffer.from([0, 0, 1]);
/** Says that a track counts its places from where the piece begins. */
const FROM_PIECE = 0x20000;
const MOST_BOXES = 50_000;
const MOST_PARTS = 500_000;
/** They are read bit by bit, and a phone writes a hundred bytes with every second. */
const MOST_OF_SETS = 1_000_000;

interface Track {
  kind: (typeof KINDS)[string];
  /** How many bytes tell the length of each part of a frame. */
  lengthBytes: number;
}

/** The pixels of the largest frame in an MP4 or QuickTime file. Throws when that can't be told. */
export function largestOfMp4(file: Buffer): number {
  const countBox = boundedCount(MOST_BOXES);
  const count = boundedCount(MOST_PARTS);
  const countSets = boundedCount(MOST_OF_SETS);
  const number = (at: number) => file.readUInt32BE(at);
  let most = 0;
  /** Each byte belongs to one frame at most. */
  let unread = file.length;

  /** All of them: behind a broken one players may still find some. */
  const boxesIn = (part: Part): Box[] => {
    const boxes: Box[] = [];
    for (const box of boxesOf(file, part)) {
      countBox();
      boxes.push(box);
    }
    // A few zeros may end a list.
    if (part.end - (boxes.at(-1)?.end ?? part.start) >= 8) throw new Error('a broken part');
    return boxes;
  };
  const allOf = (part: Part, type: string) => boxesIn(part).filter((inner) => inner.type === type);
  const oneOf = (part: Part, ...types: string[]): Box => {
    const found = boxesIn(part).filter(({ type }) => types.includes(type));
    if (found.length !== 1) throw new Error(`${found.length} ${types[0]}`);
    return found[0]!;
  };

  const readPart = ({ sets }: Track['kind'], part: Buffer): void => {
    if (part.includes(BEGINNING)) throw new Error('a part hidden in another one');
    if (!part.length || !sets.isOne(part)) return;
    countSets(part.length);
    most = Math.max(most, sets.pixelsOf(part));
  };
  const readFrame = (at: number, length: number, { kind, lengthBytes }: Track): void => {
    const frame = file.subarray(at, at + length);
    unread -= length;
    if (frame.length < length || unread < 0) throw new Error('frames that are not there');
    for (let next = 0; next < frame.length; ) {
      count();
      const start = next + lengthBytes;
      next = start + frame.readUIntBE(next, lengthBytes);
      if (next > frame.length) throw new Error('a part longer than its frame');
      readPart(kind, frame.subarray(start, next));
    }
  };

  /** Null for sound and whatever else belongs to a film. */
  const readTrack = (track: Box): Track | null => {
    const media = oneOf(track, 'mdia');
    const handler = oneOf(media, 'hdlr');
    const isVideo = kindOfTrack(file, handler) === 'vide';
    const table = oneOf(oneOf(media, 'minf'), 'stbl');
    const described = oneOf(table, 'stsd');
    const descriptions = boxesIn({ start: described.start + 8, end: described.end });
    const ofFrames = descriptions.filter(({ type }) => isVideo || type in KINDS || /^(?:vp0|av01|encv)/.test(type));
    if (!ofFrames.length) return null;
    const [description] = ofFrames;
    const kind = KINDS[description!.type];
    if (!kind || descriptions.length > 1) throw new Error('another kind of frames');
    const settings = oneOf({ start: description!.start + DESCRIPTION_BYTES, end: description!.end }, kind.settings);
    const isAvc = kind.sets === AVC;
    const lengthBytes = (file.readUInt8(settings.start + (isAvc ? 4 : 21)) & 3) + 1;
    if (isAvc) readAvcSettings(settings, kind);
    else readHevcSettings(settings, kind);
    const found = { kind, lengthBytes };
    readFrames(table, found);
    return found;
  };
  const readSets = (at: number, sets: number, { kind, end }: { kind: Track['kind']; end: number }): number => {
    let next = at;
    for (let left = sets; left > 0; left--) {
      const start = next + 2;
      next = start + file.readUInt16BE(next);
      // Else each of many tracks could lead through the whole file.
      if (next > end) throw new Error('settings longer than their part');
      readPart(kind, file.subarray(start, next));
    }
    return next;
  };
  const readAvcSettings = ({ start, end }: Box, kind: Track['kind']) => readSets(start + 6, file.readUInt8(start + 5) & 0x1f, { kind, end });
  const readHevcSettings = ({ start, end }: Box, kind: Track['kind']): void => {
    let next = start + 23;
    for (let left = file.readUInt8(start + 22); left > 0; left--) next = readSets(next + 3, file.readUInt16BE(next + 1), { kind, end });
  };

  const readFrames = (table: Box, track: Track): void => {
    // Of two tables for the same, players might take the other one.
    const [lengths] = [oneOf(table, 'stsz'), oneOf(table, 'stco', 'co64'), oneOf(table, 'stsc')];
    let left = number(lengths.start + 8);
    for (const [at, length] of samplesIn(file, table)) {
      count();
      readFrame(at, length, track);
      left--;
    }
    if (left) throw new Error('frames that are nowhere');
  };

  /** A recording that was sent as it went on has a table for each piece. */
  const readPiece = (piece: Box, tracks: Map<number, Track | null>, usualLengths: Map<number, number>): void => {
    // Where nothing else is said, a track begins where the one before it ends.
    let end = piece.at;
    for (const part of allOf(piece, 'traf')) {
      const head = oneOf(part, 'tfhd');
      const [flags, id] = [number(head.start), number(head.start + 4)];
      const track = tracks.get(id);
      if (track === undefined) throw new Error('frames of no track');
      const [hasStart, hasDescription, hasDuration, hasLength] = [1, 2, 8, 16].map((flag) => Boolean(flags & flag));
      const lengthAt = head.start + 8 + (hasStart ? 8 : 0) + (hasDescription ? 4 : 0) + (hasDuration ? 4 : 0);
      const usual = hasLength ? number(lengthAt) : (usualLengths.get(id) ?? 0);
      const base = hasStart ? Number(file.readBigUInt64BE(head.start + 8)) : flags & FROM_PIECE ? piece.at : end;
      for (const [index, run] of allOf(part, 'trun').entries()) {
        const runFlags = number(run.start);
        const [hasOffset, hasFirst] = [runFlags & 1, runFlags & 4];
        if (index && !hasOffset) throw new Error('frames that may lie in two places');
        let at = base + (hasOffset ? file.readInt32BE(run.start + 8) : 0);
        const fields = [0x100, 0x200, 0x400, 0x800].map((flag) => Boolean(runFlags & flag));
        const lengthField = fields[0] ? 4 : 0;
        const fieldBytes = fields.filter(Boolean).length * 4;
        const first = run.start + 8 + (hasOffset ? 4 : 0) + (hasFirst ? 4 : 0);
        for (let i = 0; i < number(run.start + 4); i++) {
          count();
          const length = fields[1] ? number(first + i * fieldBytes + lengthField) : usual;
          if (track) readFrame(at, length, track);
          at += length;
        }
        end = at;
      }
    }
  };

  const all = { start: 0, end: file.length };
  const film = oneOf(all, 'moov');
  const tracks = new Map<number, Track | null>();
  for (const track of allOf(film, 'trak')) {
    const head = oneOf(track, 'tkhd');
    const isLong = file.readUInt8(head.start) === 1;
    tracks.set(number(head.start + (isLong ? 20 : 12)), readTrack(track));
  }
  const usualLengths = new Map(
    allOf(film, 'mvex').flatMap((more) => allOf(more, 'trex').map(({ start }) => [number(start + 4), number(start + 16)] as const)),
  );
  for (const piece of allOf(all, 'moof')) readPiece(piece, tracks, usualLengths);
  return most;
}
