import type { App } from '../../kit/test.ts';

/** Opens the AR drive page and goes through its gate. */
export async function enterDrive(app: App, { withAudio = true, path = '/korvel-tambo-map' } = {}): Promise<void> {
  await app.open(path);
  await app.page.click(withAudio ? '#enableAudio' : '#skipAudio');
  // The intro plays in real time.
  await app.page.waitForFunction(() => window.KTState?.arActive);
  await app.pass(1);
}

/** Types a destination and waits for the ways there. */
export async function findWays(app: App, destination: string): Promise<void> {
  await app.page.click('#ktNoDestPill');
  await app.page.fill('#ktSearchInput', destination);
  await app.page.press('#ktSearchInput', 'Enter');
  await app.until(() => app.page.isVisible('.route-card[data-route="0"]'));
}
