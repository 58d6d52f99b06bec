const ANSWER_WITHIN_MS = 4000;

/** What the phone itself says isn't enough: a server in the same house needs no network. */
export async function isConnected(): Promise<boolean> {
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
