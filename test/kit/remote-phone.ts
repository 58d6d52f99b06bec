import type { Page } from 'playwright-core';
import type { Phone } from './phone/index.ts';

/** The phone as a test holds it: everything it can do, as promises. */
export type RemotePhone = {
  [Name in keyof Phone]: (...given: Parameters<Phone[Name]>) => Promise<Awaited<ReturnType<Phone[Name]>>>;
};

export function remotePhone(page: Page): RemotePhone {
  const call = (name: string) => (...given: unknown[]) =>
    page.evaluate(([name, given]) => (window.phone as unknown as Record<string, (...given: unknown[]) => unknown>)[name]!(...given), [
      name,
      given,
    ] as const);
  return new Proxy({} as RemotePhone, { get: (_, name) => call(String(name)) });
}
