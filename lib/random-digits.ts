/** Base-36 digits that nobody can guess. */
export function randomDigits(count: number): string {
  return Array.from(crypto.getRandomValues(new Uint32Array(count)), (value) => (value % 36).toString(36)).join('');
}
