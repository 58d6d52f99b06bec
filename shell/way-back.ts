import { html, render } from 'lit-html';
import { plainAddress } from '../browser/page/addresses.ts';
import { mapPage } from '../browser/map-page.ts';
import { isDriveUnderWay } from '../browser/records/route-store.ts';
import { hopTo, installLinks } from '../ui/page-hop.ts';
import { leadBackToDrive } from '../ui/phone-back.ts';
import './way-back.css';

/**
 * What a driver who is being guided must know on each page around the map: it says nothing of the next turn. Links to
 * the map lead to the app that the driver came from.
 */
export function installWayBack(): void {
  installLinks();
  leadBackToDrive();
  for (const link of document.querySelectorAll('a[href="/kt"]')) link.setAttribute('href', mapPage());
  if (!isDriveUnderWay()) return;
  const bar = document.createElement('div');
  bar.className = 'kt-guidance-paused';
  const goBack = (event: Event) => {
    event.preventDefault();
    void hopTo(plainAddress(mapPage()));
  };
  render(html`<a href=${mapPage()} @click=${goBack}>Guidance is paused · <span>Back to the map</span></a>`, bar);
  document.body.prepend(bar);
}
