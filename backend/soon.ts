/** Longer than any answer takes that is known already. */
const PATIENCE_MS = 1500;

/** What somebody can tell soon; null when they can't, for what is worth having but no wait. */
export async function soon<T>(answer: Promise<T>, patienceMs = PATIENCE_MS): Promise<T | null> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, patienceMs, null);
  });
  try {
    return await Promise.race([answer, late]);
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
  }
}
