/** What players need of an MP4 or MOV file, by the box that it lies in. */
const NEEDED: Record<string, string[]> = {
  file: ['ftyp', 'styp', 'sidx', 'moov', 'moof', 'mdat', 'mfra'],
  moov: ['mvhd', 'trak', 'mvex', 'iods'],
  trak: ['tkhd', 'edts', 'mdia', 'tapt', 'clef'],
};
const PLAYED = ['vide', 'soun'];
/** "free": players skip such a box. */
const FREE = 0x66726565;
const HEAD_BYTES = 8;
const LARGE_HEAD_BYTES = 16;
const LARGE_BYTES = 8;
/** Of a track, its kind stands so far into this box. */
const KIND_AT = 16;

interface Box {
  type: string;
  /** Where what it holds begins and ends. */
  start: number;
  end: number;
  at: number;
}

/**
 * Blanks what a camera has noted beside picture and sound, in place: also where it was, exactly. Nothing moves, so the
 * video plays as before. Other kinds of files are left alone.
 */
export function blankNotes(file: Uint8Array): void {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  const textAt = (at: number) => String.fromCharCode(...file.subarray(at, at + 4));

  function* boxes(start: number, end: number): Generator<Box> {
    for (let at = start; at + HEAD_BYTES <= end; ) {
      const short = view.getUint32(at);
      const isLarge = short === 1 && at + LARGE_HEAD_BYTES <= end;
      const size = isLarge ? Number(view.getBigUint64(at + HEAD_BYTES)) : short || end - at;
      const head = isLarge ? LARGE_HEAD_BYTES : HEAD_BYTES;
      if (size < head || at + size > end) return;
      yield { type: textAt(at + 4), at, start: at + head, end: at + size };
      at += size;
    }
  }
  const find = (box: Box, type: string) => [...boxes(box.start, box.end)].find((inner) => inner.type === type);
  const isPlayed = (track: Box): boolean => {
    const media = find(track, 'mdia');
    const kind = media && find(media, 'hdlr');
    return !kind || PLAYED.includes(textAt(kind.at + KIND_AT));
  };
  /** The numbers in a table, of which each entry has so many bytes. */
  const listed = (table: Box | undefined, from: number, bytes: number): number[] => {
    const count = table ? Math.max(0, Math.floor((table.end - table.start - from) / bytes)) : 0;
    return Array.from({ length: count }, (_, i) => {
      const at = table!.start + from + i * bytes;
      return bytes === LARGE_BYTES ? Number(view.getBigUint64(at)) : view.getUint32(at);
    });
  };
  /** What such a track tells all the way lies amid picture and sound. */
  const blankSamples = (track: Box): void => {
    const tables = ['mdia', 'minf', 'stbl'].reduce<Box | undefined>((box, type) => box && find(box, type), track);
    if (!tables) return;
    const sizes = find(tables, 'stsz');
    const [, ofAll = 0, told = 0] = listed(sizes, 0, 4);
    const count = Math.min(told, file.length);
    const ownSizes = ofAll ? [] : listed(sizes, 12, 4);
    const runs = listed(find(tables, 'stsc'), 8, 4);
    let sample = 0;
    let inChunk = 0;
    for (const [i, start] of [...listed(find(tables, 'stco'), 8, 4), ...listed(find(tables, 'co64'), 8, LARGE_BYTES)].entries()) {
      // Each run tells its first chunk, how many samples its chunks have, and what they are.
      const run = runs.findIndex((first, at) => at % 3 === 0 && first === i + 1);
      if (run >= 0) inChunk = runs[run + 1] ?? 0;
      const last = Math.min(count, sample + inChunk);
      let end = start;
      for (; sample < last; sample++) end += ofAll || (ownSizes[sample] ?? 0);
      file.fill(0, start, end);
    }
  };
  const blankIn = (outer: string, start: number, end: number): void => {
    for (const box of boxes(start, end)) {
      const isNote = box.type === 'trak' && !isPlayed(box);
      if (isNote) blankSamples(box);
      if (isNote || !NEEDED[outer]!.includes(box.type)) {
        view.setUint32(box.at + 4, FREE);
        file.fill(0, box.start, box.end);
      } else if (NEEDED[box.type]) blankIn(box.type, box.start, box.end);
    }
  };

  if (textAt(4) === 'ftyp') blankIn('file', 0, file.length);
}
