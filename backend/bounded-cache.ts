/** Remembers the results of the latest `most` different keys, so that memory stays bounded on long drives. */
export function remember<In, Out>(most: number, keyOf: (input: In) => string | number, make: (input: In) => Out) {
  const known = new Map<string | number, Out>();
  return (input: In): Out => {
    const key = keyOf(input);
    const found = known.get(key);
    if (found !== undefined) {
      // The map keeps the order of insertion: what was used last moves to its end.
      known.delete(key);
      known.set(key, found);
      return found;
    }
    const made = make(input);
    known.set(key, made);
    if (known.size > most) known.delete(known.keys().next().value!);
    return made;
  };
}
