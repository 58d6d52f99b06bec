/*
 * Finds the pixel count of the largest picture size declared in an MP4 or QuickTime file, by
 * walking its nested boxes and the parts of its frames. The tracks in moov come first, with their
 * settings and the frames their tables list; moof pieces follow, because they look up the tracks
 * and usual lengths gathered there. The helpers share the file, three counters, the bytes still
 * unread and the running maximum. Contradictory tables throw, so a number comes back only after
 * the whole walk; a film without pictures gives 0.
 */
import { boundedCount } from './bits.ts';
import { AVC, HEVC, type ParameterSets } from './frame-sizes.ts';

interface Box {
  type: string;
  /** Where it begins, and where its content does. */
  at: number;
  start: number;
  end: number;
}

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
/**
 * These three limits hold for a whole file, since its counters are made once per call and shared
 * by all tracks and pieces.
 */
const MOST_BOXES = 50_000;
const MOST_PARTS = 500_000;
const MOST_SETS = 5000;

interface Track {
  kind: (typeof KINDS)[string];
  /** How many bytes tell the length of each part of a frame. */
  lengthBytes: number;
}

/** The pixels of the largest frame in an MP4 or QuickTime file. Throws when that can't be told. */
export function largestOfMp4(file: Buffer): number {
  const countBox = boundedCount(MOST_BOXES);
  const count = boundedCount(MOST_PARTS);
  const countSet = boundedCount(MOST_SETS);
  const number = (at: number) => file.readUInt32BE(at);
  let most = 0;
  /** Each byte belongs to one frame at most. */
  let unread = file.length;

  // Lists direct children only; what lies deeper takes another call on the child.
  const boxesIn = ({ start, end }: Pick<Box, 'start' | 'end'>): Box[] => {
    const boxes: Box[] = [];
    // A few zeros may end a list.
    for (let at = start; at + 8 <= end; at = boxes.at(-1)!.end) {
      countBox();
      const [length, type] = [number(at), file.toString('latin1', at + 4, at + 8)];
      const isLong = length === 1;
      // A length counts its own header: 24 at offset 100 gives content from 108 to 124. 1 means
      // that eight more bytes hold the real length, and 0 means that the box fills the rest of its
      // holder.
      const size = isLong ? Number(file.readBigUInt64BE(at + 8)) : length || end - at;
      const box = { type, at, start: at + (isLong ? 16 : 8), end: at + size };
      // A length shorter than its header fails here too, so the loop moves on by at least eight
      // bytes each time.
      if (box.end < box.start || box.end > end) throw new Error('a part longer than what holds it');
      boxes.push(box);
    }
    return boxes;
  };
  const allOf = (box: Pick<Box, 'start' | 'end'>, type: string) => boxesIn(box).filter((inner) => inner.type === type);
  // None and several both throw, since a second table would leave open which one counts.
  const oneOf = (box: Pick<Box, 'start' | 'end'>, ...types: string[]): Box => {
    const found = boxesIn(box).filter(({ type }) => types.includes(type));
    if (found.length !== 1) throw new Error(`${found.length} ${types[0]}`);
    return found[0]!;
  };

  const readPart = ({ sets }: Track['kind'], part: Buffer): void => {
    if (part.includes(BEGINNING)) throw new Error('a part hidden in another one');
    if (!part.length || !sets.isOne(part)) return;
    countSet();
    most = Math.max(most, sets.pixelsOf(part));
  };
  // The file's end cuts a subarray short without an error, so its length is compared. Counting
  // down the unread bytes also stops tables that list the same bytes over and over.
  const readFrame = (at: number, length: number, { kind, lengthBytes }: Track): void => {
    const frame = file.subarray(at, at + length);
    unread -= length;
    if (frame.length < length || unread < 0) throw new Error('frames that are not there');
    for (let next = 0; next < frame.length; ) {
      count();
      // With four length bytes, a 10 at offset 0 makes a part from 4 to 14, where the next length
      // stands.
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
    const isVideo = file.toString('latin1', handler.start + 8, handler.start + 12) === 'vide';
    const table = oneOf(oneOf(media, 'minf'), 'stbl');
    const described = oneOf(table, 'stsd');
    const descriptions = boxesIn({ start: described.start + 8, end: described.end });
    // The description counts as well as the handler, so a track labelled as something else is
    // still read when it holds a known kind of frames.
    const ofFrames = descriptions.filter(({ type }) => isVideo || type in KINDS || /^(?:vp0|av01|encv)/.test(type));
    if (!ofFrames.length) return null;
    const [description] = ofFrames;
    const kind = KINDS[description!.type];
    // With one description, the same settings and length size hold for all frames of the track.
    if (!kind || descriptions.length > 1) throw new Error('another kind of frames');
    const settings = oneOf({ start: description!.start + DESCRIPTION_BYTES, end: description!.end }, kind.settings);
    const isAvc = kind.sets === AVC;
    // The lowest two bits hold the size less one: 0xff gives 3, hence four bytes.
    const lengthBytes = (file.readUInt8(settings.start + (isAvc ? 4 : 21)) & 3) + 1;
    if (isAvc) readAvcSettings(settings, kind);
    else readHevcSettings(settings, kind);
    const found = { kind, lengthBytes };
    readFrames(table, found);
    return found;
  };
  // Each set follows its length in two bytes. Returns where the last one ends, which is where the
  // next HEVC list begins.
  const readSets = (at: number, sets: number, kind: Track['kind']): number => {
    let next = at;
    for (let left = sets; left > 0; left--) {
      const start = next + 2;
      next = start + file.readUInt16BE(next);
      readPart(kind, file.subarray(start, next));
    }
    return next;
  };
  // The count shares its byte with other bits: 0xe1 means one set.
  const readAvcSettings = ({ start }: Box, kind: Track['kind']) => readSets(start + 6, file.readUInt8(start + 5) & 0x1f, kind);
  const readHevcSettings = ({ start }: Box, kind: Track['kind']): void => {
    let next = start + 23;
    // Each list opens with one byte of its own and a count in two bytes, hence 1 and 3.
    for (let left = file.readUInt8(start + 22); left > 0; left--) next = readSets(next + 3, file.readUInt16BE(next + 1), kind);
  };

  /** The frames lie in chunks all over the file; tables tell where, how many in each, and how long each is. */
  const readFrames = (table: Box, track: Track): void => {
    const [lengths, chunks, counts] = [oneOf(table, 'stsz'), oneOf(table, 'stco', 'co64'), oneOf(table, 'stsc')];
    // A length other than 0 here holds for all frames, and the table of single lengths is not
    // read.
    const [same, frames, runs] = [number(lengths.start + 4), number(lengths.start + 8), number(counts.start + 4)];
    let frame = 0;
    for (let chunk = 0, run = 0; chunk < number(chunks.start + 4); chunk++) {
      count();
      const runAt = counts.start + 8 + run * 12;
      // Runs name their first chunk counted from 1, while chunk counts from 0. If the next run
      // begins at 3, it takes over at chunk 2; stepping chunk back cancels the loop's own step, so
      // that the same chunk is tried again with the new run.
      if (run + 1 < runs && number(runAt + 12) <= chunk + 1) {
        run++;
        chunk--;
        continue;
      }
      let at = chunks.type === 'stco' ? number(chunks.start + 8 + chunk * 4) : Number(file.readBigUInt64BE(chunks.start + 8 + chunk * 8));
      // The last run may promise more frames than the track has, so the total ends the loop too.
      for (let left = number(runAt + 4); left > 0 && frame < frames; left--, frame++) {
        count();
        const length = same || number(lengths.start + 12 + frame * 4);
        readFrame(at, length, track);
        at += length;
      }
    }
    if (frame < frames) throw new Error('frames that are nowhere');
  };

  /** A recording that was sent as it went on has a table for each piece. */
  const readPiece = (piece: Box, tracks: Map<number, Track | null>, usualLengths: Map<number, number>): void => {
    for (const part of allOf(piece, 'traf')) {
      const head = oneOf(part, 'tfhd');
      const [flags, id] = [number(head.start), number(head.start + 4)];
      const track = tracks.get(id);
      // An unknown track throws, while null stands for a known one without pictures, whose runs
      // are skipped.
      if (track === undefined) throw new Error('frames of no track');
      const [hasStart, hasDescription, hasDuration, hasLength] = [1, 2, 8, 16].map((flag) => Boolean(flags & flag));
      // Optional fields stand in a fixed order, and absent ones take no room. With flags 0x18 only
      // the duration comes before the length, which is then at 12.
      const lengthAt = head.start + 8 + (hasStart ? 8 : 0) + (hasDescription ? 4 : 0) + (hasDuration ? 4 : 0);
      const usual = hasLength ? number(lengthAt) : (usualLengths.get(id) ?? 0);
      const base = hasStart ? Number(file.readBigUInt64BE(head.start + 8)) : piece.at;
      // A run without an offset goes on where the one before it ended, so this is kept across
      // runs.
      let at = base;
      for (const run of track ? allOf(part, 'trun') : []) {
        const runFlags = number(run.start);
        const [hasOffset, hasFirst] = [runFlags & 1, runFlags & 4];
        if (hasOffset) at = base + file.readInt32BE(run.start + 8);
        const fields = [0x100, 0x200, 0x400, 0x800].map((flag) => Boolean(runFlags & flag));
        const lengthField = fields[0] ? 4 : 0;
        // Flags 0x301 give each frame a duration and a length: eight bytes, with the length at 4.
        // The entries begin at 12, after the offset, so frame 2 has its length at 12 + 16 + 4 =
        // 32.
        const fieldBytes = fields.filter(Boolean).length * 4;
        const first = run.start + 8 + (hasOffset ? 4 : 0) + (hasFirst ? 4 : 0);
        for (let i = 0; i < number(run.start + 4); i++) {
          count();
          const length = fields[1] ? number(first + i * fieldBytes + lengthField) : usual;
          readFrame(at, length, track!);
          at += length;
        }
      }
    }
  };

  const all = { start: 0, end: file.length };
  const film = oneOf(all, 'moov');
  const tracks = new Map<number, Track | null>();
  for (const track of allOf(film, 'trak')) {
    const head = oneOf(track, 'tkhd');
    // Version 1 has longer times before the track's number, which moves it from 12 to 20.
    const isLong = file.readUInt8(head.start) === 1;
    tracks.set(number(head.start + (isLong ? 20 : 12)), readTrack(track));
  }
  const usualLengths = new Map(
    allOf(film, 'mvex').flatMap((more) => allOf(more, 'trex').map(({ start }) => [number(start + 4), number(start + 16)] as const)),
  );
  for (const piece of allOf(all, 'moof')) readPiece(piece, tracks, usualLengths);
  return most;
}
