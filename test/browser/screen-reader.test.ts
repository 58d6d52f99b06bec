/*
 * Runs the axe accessibility rules on each of the three driving pages while a route is being
 * followed, again with a sheet open and, on two of them, with the SOS dialog open. Each state must
 * be closed before the next is opened, or the wrong one would be examined.
 */
import axe from 'axe-core';
import { expect } from 'vitest';
import { type App, driveAlong, test } from '../kit/test.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { name: 'Work', lat: 42.3488, lng: -71.0852 };

/** What a screen reader can't tell or weak eyes can't read, by rule and element. */
async function findFaults({ page }: App): Promise<string[]> {
  // Puts axe into the page as `window.axe`; the call below depends on it.
  await page.evaluate(axe.source);
  return page.evaluate(async () => {
    const { violations } = await window.axe.run({
      runOnly: ['wcag2a', 'wcag2aa'],
      // On these pages two fingers zoom the map.
      rules: { 'aria-dialog-name': { enabled: true }, 'meta-viewport': { enabled: false } },
    });
    // One line of text per element, so that a failed comparison with the empty list says which
    // rule was broken and where.
    return violations.flatMap(({ id, nodes }) => nodes.map(({ target, failureSummary }) => `${id}: ${target.join(' ')} ${failureSummary}`));
  });
}

test.for([
  ['/kt', '#ktLayersBtn', '#ktMapLayerMenuV104B'],
  ['/kt2', '[data-action="report-hazard"]', '#kt-hazard-voice-panel'],
  ['/korvel-tambo-map', '#ktBtnHazard', '#ktHazardSheet'],
] as const)('on the way, %s can be read by eye and by ear, with a sheet open, too', async ([path, opener, sheet], { app }) => {
  const [route] = await app.routes(home, work);
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
  await app.store('ktAudioEnabled', '1');
  await app.open(path);
  await app.drive(driveAlong(route!).slice(0, 45));
  expect(await findFaults(app)).toEqual([]);
  if (path !== '/korvel-tambo-map') {
    await app.page.evaluate(() => void window.KT2!.sosTrigger!());
    await app.page.getByRole('alertdialog').waitFor();
    expect(await findFaults(app)).toEqual([]);
    // Closes the SOS dialog, so that the button for the sheet can be tapped.
    await app.page.keyboard.press('Escape');
  }
  await app.page.tap(opener);
  await app.page.locator(sheet).waitFor();
  expect(await findFaults(app)).toEqual([]);
  await app.page.keyboard.press('Escape');
});

declare global {
  interface Window {
    axe: typeof axe;
  }
}
