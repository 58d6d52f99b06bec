/** Night is from seven in the evening to six in the morning, unless the driver has chosen day or night. */
export function isNight(mode: string, hour: number): boolean {
  return mode === 'night' || (mode === 'auto' && (hour >= 19 || hour < 6));
}
