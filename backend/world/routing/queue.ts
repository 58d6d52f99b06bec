/** A queue that gives out what has the lowest cost first. */
export function costQueue<T>() {
  // A binary heap in two parallel arrays: the children of index i are at 2i + 1 and 2i + 2, and
  // neither costs less than i. Both arrays must change together.
  const items: T[] = [];
  const costs: number[] = [];
  const swap = (a: number, b: number) => {
    [items[a], items[b]] = [items[b]!, items[a]!];
    [costs[a], costs[b]] = [costs[b]!, costs[a]!];
  };
  return {
    push(item: T, cost: number): void {
      let at = items.push(item) - 1;
      costs.push(cost);
      for (let up = (at - 1) >> 1; at > 0 && costs[at]! < costs[up]!; at = up, up = (at - 1) >> 1) swap(at, up);
    },
    pop(): T | undefined {
      const last = items.length - 1;
      if (last < 0) return undefined;
      // The cheapest item goes to the end, where it can be removed without shifting the rest; the
      // former last one then sinks from the top.
      swap(0, last);
      const item = items.pop();
      costs.pop();
      for (let at = 0; ; ) {
        const left = 2 * at + 1;
        const lower = left + 1 < last && costs[left + 1]! < costs[left]! ? left + 1 : left;
        if (lower >= last || costs[lower]! >= costs[at]!) return item;
        swap(at, lower);
        at = lower;
      }
    },
  };
}
