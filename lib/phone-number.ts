const SHORTEST = 7;

/**
 * A phone number as it is hashed, or null when it is too short to be one. Phones and the backend must agree on this to
 * the digit: a change on one side ends all matches.
 */
export function normalizePhone(text: string): string | null {
  const digits = text.replace(/[^0-9]/g, '');
  const local = digits.length === 11 && digits.startsWith('1') ? digits.slice(1) : digits;
  return local.length < SHORTEST ? null : local;
}
