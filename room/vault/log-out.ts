import { freshAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { NOT_SIGNED_OUT, signOut } from '../session.ts';

export function installLogOut(): void {
  byId('krLogoutBtn')!.addEventListener('click', async (event) => {
    event.preventDefault();
    if (await signOut()) location.href = freshAddress('/login');
    else alert(NOT_SIGNED_OUT);
  });
  // Back would bring the page as the person left it.
  window.addEventListener('pageshow', ({ persisted }) => persisted && location.reload());
}
