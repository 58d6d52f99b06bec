/** More values than any page sends. Photos and videos weigh nothing here: their text has no commas or brackets. */
const MOST_VALUES = 50_000;

const VALUE_SIGNS = [',', '[', '{'].map((sign) => sign.charCodeAt(0));

/**
 * Whether a JSON text holds so many values that reading it would keep everybody waiting. A few megabytes of `{}` take
 * seconds and a gigabyte.
 */
export function isHeavyJson(bytes: Uint8Array, mostValues = MOST_VALUES): boolean {
  let found = 0;
  for (const sign of VALUE_SIGNS) {
    for (let at = bytes.indexOf(sign); at >= 0; at = bytes.indexOf(sign, at + 1)) if (++found > mostValues) return true;
  }
  return false;
}
