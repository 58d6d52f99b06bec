import { isConnected, leaveFor } from '../browser/page/leave-page.ts';
import { showFailure } from './toast.ts';

const tellWhy = () => showFailure("No connection. Tap again when you're back online.");

/** Opens another page of the app, or stays and says so where there is no connection. */
export async function hopTo(address: string): Promise<void> {
  if (!(await leaveFor(address))) tellWhy();
}

/** The same for the page before: a web view doesn't keep it, and would have to load it again. */
export async function hopBack(): Promise<void> {
  if (await isConnected()) history.back();
  else tellWhy();
}

/** Makes the plain links of a page go the same way: whoever tapped one in a dead spot stood on the browser's error page. */
export function installLinks(): void {
  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>('a[href^="/"]') : null;
    if (!link || event.defaultPrevented || link.target || link.hasAttribute('download')) return;
    event.preventDefault();
    void hopTo(link.href);
  });
}
