import { createHash } from 'node:crypto';
import { normalizePhone } from '../lib/phone-number.ts';

/** A driver's number, hashed as phones hash their contacts; null when it is none. */
export function phoneHash(phone: unknown): string | null {
  const number = normalizePhone(String(phone ?? ''));
  return number && createHash('sha256').update(number).digest('hex');
}
