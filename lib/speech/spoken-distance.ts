import { FEET_PER_METRE, METRES_PER_MILE } from '../units.ts';

const FEET_PER_MILE = 5280;
/** From here on miles are easier to judge than feet. */
const SAID_IN_MILES_FT = 4000;

/** Raw feet below the first number are rounded to multiples of the second. */
const ROUNDING = [
  [100, 25],
  [300, 50],
  [1000, 100],
  [2000, 50],
  [4000, 500],
] as const;

function roundFeet(feet: number): number {
  const multiple = ROUNDING.find(([below]) => feet < below)?.[1] ?? 1;
  return Math.max(25, Math.round(feet / multiple) * multiple);
}

const QUARTERS = ['', ' and a quarter', ' and a half', ' and three quarters'];

function milesPhrase(feet: number): string {
  const miles = feet / FEET_PER_MILE;
  if (miles < 1.25) return 'one mile';
  const quarters = Math.round(miles * 4);
  if (quarters >= 40) return `${Math.round(miles)} miles`;
  return `${Math.floor(quarters / 4)}${QUARTERS[quarters % 4]} miles`;
}

/** Feet as a driver can use them: "1800 feet", "2 and a half miles". Null for a number that is no distance. */
export function feetPhrase(feet: number): string | null {
  if (!Number.isFinite(feet) || feet <= 0) return null;
  const rounded = roundFeet(feet);
  return rounded < SAID_IN_MILES_FT ? `${rounded} feet` : milesPhrase(rounded);
}

const SPLIT_NUMBER = /\bin\s+(\d{1,2})\s+(\d{2})\s*(?:ft|feet|foot)\b/gi;
const IN_FEET = /\bin\s+(\d{2,5})\s*(?:ft|feet|foot)\b/gi;
const ABOUT_FEET = /\b(within|after|about|approximately|around)\s+(\d{2,5})\s*(?:ft|feet|foot)\b/gi;

/** A line as it is to be spoken: numbers that came apart are joined, and feet are rounded. */
export function cleanSpokenDistance(line?: string): string {
  const given = String(line ?? '');
  if (!given.trim()) return given;
  const phrase = (lead: string, feet: string, otherwise: string) => {
    const words = feetPhrase(Number(feet));
    return words ? `${lead} ${words}` : otherwise;
  };
  return given
    .replace(SPLIT_NUMBER, 'in $1$2 feet')
    .replace(IN_FEET, (match, feet: string) => phrase('in', feet, match))
    .replace(ABOUT_FEET, (match, lead: string, feet: string) => phrase(lead, feet, match))
    .replace(/\s+/g, ' ')
    .trim();
}

const SAID_IN_FEET_M = 730;

/** A distance ahead as a driver hears it: "500 feet", "half a mile", "2 and a quarter miles". Never more than an eighth off. */
export function distanceWords(metres: number): string {
  if (metres < SAID_IN_FEET_M) return `${roundFeet(metres * FEET_PER_METRE)} feet`;
  const miles = metres / METRES_PER_MILE;
  if (miles >= 10) return `${Math.round(miles)} miles`;
  const quarters = Math.round(miles * 4);
  if (Math.abs(quarters / 4 - miles) > miles / 10) return `${miles.toFixed(1)} miles`;
  if (quarters < 5) return ['', '', 'half a mile', 'three quarters of a mile', 'one mile'][quarters]!;
  return `${Math.floor(quarters / 4)}${QUARTERS[quarters % 4]} miles`;
}
