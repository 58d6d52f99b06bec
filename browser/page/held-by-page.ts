/*
 * What one page of the app has in hand while it is open: however it ends, it is let go. Browsers know of such locks only on
 * secure pages.
 */
const locks = () => navigator.locks as LockManager | undefined;

/** Answers what lets go of it. */
export function holdByPage(name: string): () => void {
  let letGo = () => {};
  const isOver = new Promise<void>((resolve) => (letGo = resolve));
  locks()?.request(name, () => isOver).catch(() => {});
  return letGo;
}

export async function isHeldByPage(name: string): Promise<boolean> {
  const { held = [] } = (await locks()?.query()) ?? {};
  return held.some((lock) => lock.name === name);
}
