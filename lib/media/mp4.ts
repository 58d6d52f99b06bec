/** A part of an MP4 or MOV file: where it begins, and where what it holds begins and ends. */
export interface Box {
  type: string;
  at: number;
  start: number;
  end: number;
}

export type Part = Pick<Box, 'start' | 'end'>;

const HEAD_BYTES = 8;
const LARGE_HEAD_BYTES = 16;

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) => new DataView(buffer, byteOffset, byteLength);

export const textAt = (file: Uint8Array, at: number): string => String.fromCharCode(...file.subarray(at, at + 4));

/** Those of a part, up to the first that is broken. */
export function* boxesIn(file: Uint8Array, { start, end }: Part): Generator<Box> {
  const view = viewOf(file);
  for (let at = start; at + HEAD_BYTES <= end; ) {
    const short = view.getUint32(at);
    const isLarge = short === 1 && at + LARGE_HEAD_BYTES <= end;
    const size = isLarge ? Number(view.getBigUint64(at + HEAD_BYTES)) : short || end - at;
    const head = isLarge ? LARGE_HEAD_BYTES : HEAD_BYTES;
    if (size < head || at + size > end) return;
    yield { type: textAt(file, at + 4), at, start: at + head, end: at + size };
    at += size;
  }
}

/** What a track is of, such as "vide", by the box that says so. */
export const kindOfTrack = (file: Uint8Array, handler: Part): string => textAt(file, handler.start + 8);

/** A table's entries, each of so many bytes, in which a number stands first. */
function* numbersIn(file: Uint8Array, table: Part | undefined, { from, bytes }: { from: number; bytes: number }): Generator<number> {
  if (!table) return;
  const view = viewOf(file);
  for (let at = table.start + from; at + bytes <= table.end; at += bytes) yield bytes === 8 ? Number(view.getBigUint64(at)) : view.getUint32(at);
}

/**
 * Where each picture or sound of a track lies, and how long it is. They come in chunks all over the file, and three tables
 * tell where these are, how many each holds, and how long those are.
 */
export function* samplesIn(file: Uint8Array, tables: Part): Generator<[at: number, length: number]> {
  const boxes = new Map([...boxesIn(file, tables)].map((box) => [box.type, box]));
  const [, sameLength = 0, count = 0] = numbersIn(file, boxes.get('stsz'), { from: 0, bytes: 4 });
  const lengths = numbersIn(file, boxes.get('stsz'), { from: 12, bytes: 4 });
  // Each run tells its first chunk, how many samples its chunks have, and what they are.
  const runs = numbersIn(file, boxes.get('stsc'), { from: 8, bytes: 4 });
  const readRun = () => {
    const [first, samples] = [runs.next(), runs.next(), runs.next()];
    return { first: first!.done ? Infinity : first!.value, samples: samples!.value ?? 0 };
  };
  let run = { first: 0, samples: 0 };
  let next = readRun();
  // Whatever the table claims, none is shorter than a byte.
  let left = Math.min(count, file.length);
  let chunk = 0;
  const isLarge = boxes.has('co64');
  for (let at of numbersIn(file, boxes.get(isLarge ? 'co64' : 'stco'), { from: 8, bytes: isLarge ? 8 : 4 })) {
    chunk++;
    while (next.first <= chunk) [run, next] = [next, readRun()];
    for (let i = 0; i < run.samples && left > 0; i++, left--) {
      const length = sameLength || lengths.next().value;
      if (length === undefined) return;
      yield [at, length];
      at += length;
    }
  }
}
