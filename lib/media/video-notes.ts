import { type Box, boxesIn, kindOfTrack, type Part, samplesIn, textAt } from './mp4.ts';

/** What players need of an MP4 or MOV file, by the box that it lies in. */
const NEEDED: Record<string, string[]> = {
  file: ['ftyp', 'styp', 'sidx', 'moov', 'moof', 'mdat', 'mfra'],
  moov: ['mvhd', 'trak', 'mvex', 'iods'],
  trak: ['tkhd', 'edts', 'mdia', 'tapt', 'clef'],
};
const PLAYED = ['vide', 'soun'];
/** "free": players skip such a box. */
const FREE = 0x66726565;

/**
 * Blanks what a camera has noted beside picture and sound, in place: also where it was, exactly. Nothing moves, so the
 * video plays as before. Other kinds of files are left alone.
 */
export function blankNotes(file: Uint8Array): void {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  const find = (box: Box, type: string) => [...boxesIn(file, box)].find((inner) => inner.type === type);
  const isPlayed = (track: Box): boolean => {
    const media = find(track, 'mdia');
    const handler = media && find(media, 'hdlr');
    return !handler || PLAYED.includes(kindOfTrack(file, handler));
  };
  /** What such a track tells all the way lies amid picture and sound. */
  const blankSamples = (track: Box): void => {
    const tables = ['mdia', 'minf', 'stbl'].reduce<Box | undefined>((box, type) => box && find(box, type), track);
    if (tables) for (const [at, length] of samplesIn(file, tables)) file.fill(0, at, at + length);
  };
  const blankIn = (outer: string, part: Part): void => {
    for (const box of boxesIn(file, part)) {
      const isNote = box.type === 'trak' && !isPlayed(box);
      if (isNote) blankSamples(box);
      if (isNote || !NEEDED[outer]!.includes(box.type)) {
        view.setUint32(box.at + 4, FREE);
        file.fill(0, box.start, box.end);
      } else if (NEEDED[box.type]) blankIn(box.type, box);
    }
  };

  if (textAt(file, 4) === 'ftyp') blankIn('file', { start: 0, end: file.length });
}
