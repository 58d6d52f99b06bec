/** Fetches files into the web view's own cache, from where they come at once. Fails when one can't be had. */
export async function fetchFiles(addresses: Iterable<string>, get: (address: string) => Promise<Response> = (address) => fetch(address)): Promise<void> {
  const fetchOne = async (address: string) => {
    const answer = await get(address);
    if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
    await answer.arrayBuffer();
  };
  await Promise.all(Array.from(addresses, fetchOne));
}
