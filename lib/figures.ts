/**
 * Numbers, dates and times amid the app's English. Grouping, the order of a date and 12 or 24 hours stay the phone's. Its
 * digits don't: those of other scripts would turn the text around them over.
 */
const DIGITS = { numberingSystem: 'latn' };

/** "1 song", "3 songs". */
export const counted = (amount: number, thing: string): string => `${amount} ${thing}${amount === 1 ? '' : 's'}`;

export const grouped = (value: number, options?: Intl.NumberFormatOptions): string => value.toLocaleString(undefined, { ...DIGITS, ...options });

export function localDate(value: Date | string | number, options?: Intl.DateTimeFormatOptions): string {
  const text = new Intl.DateTimeFormat(undefined, { ...DIGITS, ...options }).format(new Date(value));
  // Marks of a script that runs from right to left would do the same.
  return text.replace(/\u200F/g, '');
}

/** A time of day, such as "03:05 PM" or "15:05". */
export function clockTime(value: Date | string | number, hour: '2-digit' | 'numeric' = '2-digit'): string {
  const { hourCycle } = new Intl.DateTimeFormat(undefined, { hour }).resolvedOptions();
  return new Date(value).toLocaleTimeString('en-US', { hour, minute: '2-digit', hourCycle });
}
