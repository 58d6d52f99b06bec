import { expect } from 'vitest';
import { UNLINKED_PAGES } from '../../gateway/unlinked-pages.ts';
import { test } from '../kit/test.ts';

const SHELL = ['music-v2', 'garage', 'wallet', 'achievements', 'road-feed', 'messages', 'profile', 'settings', 'search-v2', 'open-drive'];
const TOOLS = ['paste-core', 'recover-chunked', 'recover-core', 'recover', 'upload-simple', 'tactical-hud'];

test('every page is there, and so is every page that it leads to', async ({ app }) => {
  const pages = [...SHELL.map((name) => `/korvel-tambo-shell/${name}`), ...TOOLS.map((name) => `/${name}`), ...Object.values(UNLINKED_PAGES).flat()];
  const answers = new Map<string, number>();
  const ask = async (address: string) => {
    if (!answers.has(address)) answers.set(address, (await app.page.request.get(address)).status());
  };
  for (const page of pages) {
    const address = new URL(page, app.page.url()).href;
    await ask(address);
    const html = await (await app.page.request.get(address)).text();
    for (const [tag] of html.matchAll(/<(a|button)\b[^>]*>/g)) {
      const [, link] = /\b(?:href|data-page)="([^"]+)"/.exec(tag) ?? [];
      const [, target] = /\bdata-target="([^"]+)"/.exec(tag) ?? [];
      if (link) await ask(new URL(link, address).href);
      else if (target) await ask(new URL(target, new URL('/korvel-tambo-shell/', address)).href);
    }
  }
  expect([...answers].filter(([, status]) => status !== 200)).toEqual([]);
});

test('without a connection the bottom bar says so and stays on its page', async ({ app }) => {
  for (const name of ['search-v2', 'settings']) {
    await app.open(`/korvel-tambo-shell/${name}`);
    await app.page.context().setOffline(true);
    app.faults.allow(/ERR_INTERNET_DISCONNECTED/);
    await app.page.tap('[data-target="profile"]');
    await app.page.getByText('No connection. Tap again').waitFor();
    expect(app.page.url()).toContain(name);
    await app.page.context().setOffline(false);
  }
  await app.page.tap('[data-target="profile"]');
  await app.arrive('/korvel-tambo-shell/profile');
});
