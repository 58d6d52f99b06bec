/** The road with the most metres, of those that no other way is called by where there are any. */
export function mostDriven(roads: Iterable<[name: string | undefined, metres: number]>, taken: ReadonlySet<string>): string | undefined {
  const metres = new Map<string, number>();
  for (const [name, length] of roads) if (name) metres.set(name, (metres.get(name) ?? 0) + length);
  const names = [...metres].sort((a, b) => b[1] - a[1]).map(([name]) => name);
  return names.find((name) => !taken.has(name)) ?? names[0];
}

/** Phones put "Alternate" before a second way of a kind. */
export const wayName = (road: string | undefined, isAlternate: boolean): string => (road ? `${isAlternate ? 'via' : 'Via'} ${road}` : '');
