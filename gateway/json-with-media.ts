import { isAscii } from 'node:buffer';
import { randomUUID } from 'node:crypto';

const MEDIA = Buffer.from('"data:');
const QUOTE = '"'.charCodeAt(0);
const ESCAPE = '\\'.charCodeAt(0);
const SMALLEST = 100_000;

/**
 * Reads a JSON text with photos and videos in it. They are cut out first and put back afterwards: to read them, too, would
 * keep everybody waiting for a second. Null when what is left is larger than a limit.
 */
export function readJsonWithMedia(bytes: Buffer, mostWithoutMedia: number): { value: unknown } | null {
  const media = new Map<string, string>();
  const rest: Buffer[] = [];
  let done = 0;
  for (let start = bytes.indexOf(MEDIA), end; start >= 0; start = bytes.indexOf(MEDIA, end)) {
    end = bytes.indexOf(QUOTE, start + 1);
    if (end < 0) break;
    const text = bytes.subarray(start + 1, end);
    if (text.length < SMALLEST || bytes[start - 1] === ESCAPE || text.includes(ESCAPE) || !isAscii(text)) continue;
    const mark = randomUUID();
    media.set(mark, text.toString('latin1'));
    rest.push(bytes.subarray(done, start + 1), Buffer.from(mark));
    done = end;
  }
  rest.push(bytes.subarray(done));
  if (rest.reduce((total, { length }) => total + length, 0) > mostWithoutMedia) return null;
  const putBack = (_key: string, value: unknown) => (typeof value === 'string' ? (media.get(value) ?? value) : value);
  return { value: JSON.parse(Buffer.concat(rest).toString(), media.size ? putBack : undefined) };
}
