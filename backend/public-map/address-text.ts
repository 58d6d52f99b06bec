/** Languages in which the number comes before the street. */
const NUMBER_FIRST =
  /\b(?:street|st|road|rd|avenue|ave|lane|ln|drive|dr|boulevard|blvd|way|court|ct|place|pl|terrace|highway|parkway|close|crescent|square)\b\.?$|^(?:\d+\w* |rue|avenue|boulevard|place|chemin|impasse|allée|quai|route|cours|square)\b/i;

/** "Lange Gasse 5" or "5 Main Street", as people there write it. */
export function houseText(street: string, number = ''): string {
  if (!street || !number) return street || number;
  return NUMBER_FIRST.test(street) ? `${number} ${street}` : `${street} ${number}`;
}

export const inOneLine = (...parts: Array<string | undefined>): string => [...new Set(parts.filter(Boolean))].join(', ');
