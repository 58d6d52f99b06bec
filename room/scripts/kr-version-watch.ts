/*
 * Asks the version endpoint at intervals and compares the answer with the version kept on the
 * device. The first version seen is stored quietly as the one to compare with; a different one is
 * announced as an event, and the page reloads if the device is set to update by itself. Otherwise
 * a listener can call `forceReload`. A page with a `data-version-watch` element starts the watch
 * without a call.
 */
import { announce } from '../../browser/events.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { askJson } from '../../browser/requests.ts';
import { deviceStore } from '../../browser/storage.ts';

/** Notices while a page is open that the platform has a new version. */
const config = {
  checkInterval: 5 * 60_000,
  versionEndpoint: '/api/version',
  storageKey: 'kr_app_version',
  debug: false,
};
const AUTO_UPDATE_KEY = 'kr_auto_update';

/**
 * Read once, as the script loads. A newly detected version doesn't replace it, so each further
 * check announces that version again until the page is reloaded.
 */
let current = deviceStore.readText(config.storageKey);
let timer: ReturnType<typeof setInterval> | undefined;

const KRVersionWatch = { start, stop, checkNow, getVersion: () => current, forceReload };
export type VersionWatch = typeof KRVersionWatch;

window.KRVersionWatch = KRVersionWatch;
whenReady(() => {
  if (document.querySelector('[data-version-watch]')) start({ debug: location.search.includes('debug') });
});

function start(wanted: Partial<typeof config> = {}): void {
  Object.assign(config, wanted);
  log('Started, current:', current);
  // Without this a second start would leave the earlier timer running beside the new one, with no
  // handle left to stop it.
  stop();
  void checkNow();
  timer = setInterval(() => void checkNow(), config.checkInterval);
}

function stop(): void {
  // Harmless before the first start, since clearing an undefined timer does nothing. A check that
  // is already under way still finishes.
  clearInterval(timer);
}

async function checkNow(): Promise<void> {
  try {
    const address = `${config.versionEndpoint}?_=${Date.now()}`;
    const asking = { cache: 'no-store', headers: { Accept: 'application/json' }, mustSucceed: true } as const;
    const reply = await askJson<Record<'version' | 'build' | 'commit', unknown>>(address, asking);
    // The first filled field wins: without a version, a build of 42 gives '42'. It is made a text
    // because the stored value it is compared with is one.
    const version = String(reply.version || reply.build || reply.commit || '');
    if (!version) return;
    if (!current) {
      current = version;
      deviceStore.writeText(config.storageKey, version);
      log('Initial version set:', version);
    } else if (version !== current) {
      log('New version detected:', version, 'was:', current);
      announce('kr:version-update', { oldVersion: current, newVersion: version });
      // Where the version can't be kept, the next page would find it new again and reload for ever.
      if (deviceStore.readText(AUTO_UPDATE_KEY) === 'true' && deviceStore.writeText(config.storageKey, version)) location.reload();
    }
  } catch (error) {
    // A failed check ends here, seen only in debug mode, and the next interval tries again.
    log('Check failed:', error instanceof Error ? error.message : error);
  }
}

function forceReload(newVersion?: string): void {
  // Stored before the reload, so that the fresh page starts from the new version and doesn't
  // announce it once more.
  deviceStore.writeText(config.storageKey, newVersion || 'unknown');
  location.reload();
}

function log(...what: unknown[]): void {
  if (config.debug) console.log(`[KR VersionWatch] ${String(what[0])}`, ...what.slice(1));
}
