/*
 * Formats one number and one moment as phones in three languages would, by faking the platform's
 * default locale.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { clockTime, grouped, localDate } from './figures.ts';

afterEach(() => vi.restoreAllMocks());

/** A phone's language is what the platform takes when it is given none. */
function setPhoneTo(language: string): void {
  const { DateTimeFormat } = Intl;
  // A plain function, because an arrow function can't be called with `new`.
  vi.spyOn(Intl, 'DateTimeFormat').mockImplementation(function (locale, options) {
    return new DateTimeFormat(locale ?? language, options);
  } as typeof DateTimeFormat);
  const { toLocaleString } = Number.prototype;
  vi.spyOn(Number.prototype, 'toLocaleString').mockImplementation(function (this: number, locale, options) {
    return toLocaleString.call(this, locale ?? language, options);
  });
}

/**
 * Months count from 0, so 11 is December.
 */
const AFTERNOON = new Date(2026, 11, 24, 15, 5);

test.each([
  ['en-US', '1,234.5', '03:05 PM', '12/24/2026'],
  ['de-DE', '1.234,5', '15:05', '24.12.2026'],
  ['ar-EG', '1,234.5', '03:05 PM', '24/12/2026'],
])('on a phone set to %s', (language, number, time, day) => {
  setPhoneTo(language);
  expect([grouped(1234.5), clockTime(AFTERNOON), localDate(AFTERNOON)]).toEqual([number, time, day]);
});
