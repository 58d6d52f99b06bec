const ANSWER_WITHIN_MS = 4000;

export async function isConnected(): Promise<boolean> {
  if (!navigator.onLine) return false;
  return fetch('/version', { cache: 'no-store', signal: AbortSignal.timeout(ANSWER_WITHIN_MS) }).then(
    () => true,
    () => false,
  );
}

/** Opens another page. Without a connection it answers false: the way would end in an empty page, and guidance with it. */
export async function leaveFor(address: string): Promise<boolean> {
  const canLeave = await isConnected();
  if (canLeave) location.href = address;
  return canLeave;
}
