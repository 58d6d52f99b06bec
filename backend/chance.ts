/**
 * A number from 0 to below 1 that depends on nothing but its arguments. The whole invented world is drawn from it,
 * so the same place looks the same on every visit and to every part of the backend.
 */
export function chance(what: string, ...keys: number[]): number {
  let hash = 0x9e3779b9;
  for (let i = 0; i < what.length; i++) hash = mix(hash, what.charCodeAt(i));
  for (const key of keys) hash = mix(hash, key);
  return (hash >>> 0) / 2 ** 32;
}

function mix(hash: number, key: number): number {
  let h = Math.imul(hash ^ key, 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return h ^ (h >>> 16);
}

/** One entry of a list, drawn the same way. */
export function pick<T>(list: readonly T[], what: string, ...keys: number[]): T {
  return list[Math.floor(chance(what, ...keys) * list.length)]!;
}

/** A fresh series of such numbers, for things that need many of them. */
export function series(what: string, ...keys: number[]): () => number {
  let hash = chance(what, ...keys) * 2 ** 32;
  return () => {
    hash = mix(hash, 0x9e3779b9);
    return (hash >>> 0) / 2 ** 32;
  };
}
