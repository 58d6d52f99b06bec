import type { App } from '../../kit/test.ts';

/** Opens the AR drive page and goes through its gate. */
export async function enterDrive(app: App, { withAudio = true, path = '/korvel-tambo-map' } = {}): Promise<void> {
  await app.open(path);
  await app.page.click(withAudio ? '#enableAudio' : '#skipAudio');
  // The intro plays in real time.
  await app.page.waitForFunction(() => window.KTState?.arActive);
  await app.pass(1);
}
