import { expect } from 'vitest';
import { type App, standAt, test } from './test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const THERE = { name: 'Harbor Cafe', address: '12 Harbor Street', lat: 42.3488, lng: -71.0852 };
const ADA = { firstName: 'Ada', displayName: 'Ada', email: 'ada@example.com', signedUp: true };

/** What can be pressed, by a name that is the same on the next visit. Of a list's rows, which are alike, the first few. */
const controls = ({ page }: App): Promise<string[]> =>
  page.evaluate(() => {
    const found = [...document.querySelectorAll<HTMLElement>('button, a[href], [role="switch"], [role="tab"]')];
    const alike = new Map<string, number>();
    const names = found.map((element, i) => {
      alike.set(element.className, (alike.get(element.className) ?? 0) + 1);
      if (!element.id && element.className && alike.get(element.className)! > 5) return '';
      const isThere = element.checkVisibility({ visibilityProperty: true }) && !element.matches(':disabled') && !element.closest('[inert]');
      const name = element.id || `${element.getAttribute('aria-label') ?? element.textContent!.replace(/\s+/g, ' ').trim().slice(0, 40)}`;
      element.dataset['walk'] = name || `unnamed ${i}`;
      return isThere ? element.dataset['walk'] : '';
    });
    return [...new Set(names.filter(Boolean))];
  });

/** All that a press can change: the page, where it leads, what is said, asked or opened. */
async function traces(app: App): Promise<string> {
  const { page, dialogs, heard, leftFor, backend } = app;
  const shown = await page.evaluate(() => {
    const fields = [...document.querySelectorAll('input, select, textarea')].map((field) => (field as HTMLInputElement).value);
    return [location.href, document.documentElement.outerHTML, document.activeElement?.id, scrollY, JSON.stringify(localStorage), ...fields].join('\n');
  });
  const { received } = backend.faults;
  return JSON.stringify([shown, dialogs.texts.length, heard.length, leftFor.length, received.filter(({ method }) => method !== 'GET').length]);
}

/** The same once the page has come to rest, which may be another one by now. */
async function tracesAfterwards(app: App): Promise<string> {
  await app.pass(0.6);
  for (;;) {
    try {
      await app.page.waitForLoadState();
      return await traces(app);
    } catch (error) {
      if (!/context was destroyed|navigat/.test(String(error))) throw error;
    }
  }
}

async function prepare(app: App, place: string): Promise<void> {
  const [path, screen] = place.split(' ') as [string, string?];
  await app.phone.moveTo(HERE);
  await app.store('kt_user_profile', ADA);
  await app.store('kt_route_picker_state_v1', { destination: { ...THERE, lon: THERE.lng } });
  await app.open(path);
  await app.drive(standAt(HERE, 1));
  if (!screen) return;
  await app.page.evaluate((screen) => document.querySelector<HTMLElement>(`#kt-bottom-nav [data-nav="${screen}"]`)!.click(), screen);
  await app.pass(0.6);
}

const pathOf = ({ page }: App) => new URL(page.url()).pathname;

/** Presses a control, and tells whether it is one that may do nothing now; null when it isn't there. */
const press = ({ page }: App, name: string): Promise<boolean | null> =>
  page.evaluate((name) => {
    const control = [...document.querySelectorAll<HTMLElement>('[data-walk]')].find((one) => one.dataset['walk'] === name);
    if (!control?.checkVisibility()) return null;
    const isChosen = ['aria-pressed', 'aria-selected', 'aria-current'].some((state) => control.getAttribute(state)?.match(/true|page/));
    // The phone's own chooser leaves no other trace, nor may its field be on the page.
    HTMLInputElement.prototype.click = function () {
      if (this.type === 'file') document.body.append('chooser');
      else HTMLElement.prototype.click.call(this);
    };
    // After this call has been answered, since the page may be left for another one.
    setTimeout(() => control.click());
    return isChosen || /\b(?:active|selected)\b/.test(control.className);
  }, name);

/**
 * Presses every button of each place, a page or a screen of the one-page app (`/kt2 search`), and follows where it leads.
 * `idle` are those that may do nothing.
 */
export const testEveryButton = (places: string[], idle: Record<string, string[]> = {}) =>
  test.for(places)('every button of %s does something, and every way leads to a page', async (place, { app }) => {
    const path = place.split(' ')[0]!;
    // Somewhere to go back to.
    await app.open('/korvel-tambo-install');
    await prepare(app, place);
    app.dialogs.answer(true);
    let opened = 0;
    app.page.on('popup', () => opened++);
    const nowhere: string[] = [];
    const offered = await controls(app);
    for (const name of offered) {
      // A capture that has begun takes the next press for its end.
      const isBusy = path === '/kt' || (await app.page.locator('dialog[open]').count()) > 0;
      const isOther = isBusy || pathOf(app) !== path || (path === '/kt2' && String(await controls(app)) !== String(offered));
      if (isOther) await prepare(app, place);
      await controls(app);
      const before = await traces(app);
      const openedBefore = opened;
      const mayRest = await press(app, name);
      if (mayRest === null) continue;
      const after = await tracesAfterwards(app);
      if (pathOf(app) !== path) {
        await app.arrive(pathOf(app));
        const leadsToPage = await app.page.evaluate(
          () => document.contentType === 'text/html' && document.body.innerText.trim() !== '' && !document.title.startsWith('Nothing here'),
        );
        if (!leadsToPage) nowhere.push(`${name} → ${pathOf(app)}`);
      } else if (!mayRest && after === before && opened === openedBefore) nowhere.push(name);
    }
    expect(nowhere).toEqual(idle[place] ?? []);
  });
