/** Remembers the results of the latest keys, `most` at a time, so that memory stays bounded on long drives. */
export function remember<In, Out>(most: number, keyOf: (input: In) => string | number, make: (input: In) => Out) {
  // Forgetting half of them at once is much quicker than looking for the oldest one each time.
  let recent = new Map<string | number, Out>();
  let earlier = new Map<string | number, Out>();
  return (input: In): Out => {
    const key = keyOf(input);
    const known = recent.get(key);
    if (known !== undefined) return known;
    const found = earlier.get(key) ?? make(input);
    if (recent.size >= most / 2) {
      earlier = recent;
      recent = new Map();
    }
    recent.set(key, found);
    return found;
  };
}
