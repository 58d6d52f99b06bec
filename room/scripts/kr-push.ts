/*
 * Wraps the browser's push functions in a client on `window.KRPush`. `init` registers the worker
 * and keeps the registration in the module, where the other calls look for it, so it has to come
 * first. Subscribing and unsubscribing both change the browser's side before they report to the
 * server. A page with a `data-push-init` element is initialised without asking; any other calls
 * `init` itself.
 */
import { PUSH_WORKER } from '../../browser/push-worker.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { askJson } from '../../browser/requests.ts';

/** Subscribes a page of the platform to push notifications. It shows nothing; pages ask and tell by its answers. */
const config = {
  vapidPublicKey: '',
  serviceWorkerPath: PUSH_WORKER,
  apiBase: '/api/push',
  debug: false,
};
type Config = typeof config;

type Start = { supported: boolean; subscribed?: boolean; subscription?: PushSubscription | null; reason?: string; error?: string };
type Outcome = { success: boolean; subscription?: PushSubscription; wasSubscribed?: boolean; error?: string };

/**
 * Undefined until `init` has registered the worker, and still so where push isn't supported or
 * registering failed.
 */
let registration: ServiceWorkerRegistration | undefined;
const supported = 'serviceWorker' in navigator && 'PushManager' in window;

const KRPush = { init, subscribe, unsubscribe, isSubscribed, isSupported: () => supported, getRegistration: () => registration };
export type PushClient = typeof KRPush;

window.KRPush = KRPush;
whenReady(() => {
  if (document.querySelector('[data-push-init]')) void init({ debug: location.search.includes('debug') });
});

async function init(wanted: Partial<Config> = {}): Promise<Start> {
  // The settings are merged into the shared config, so they hold for every later call as well.
  Object.assign(config, wanted);
  if (!supported) return { supported, reason: 'browser' };
  try {
    const registered = await navigator.serviceWorker.register(config.serviceWorkerPath);
    // Kept before the subscription is looked up: if that look-up fails, `init` answers with an
    // error, but `subscribe` can still work.
    registration = registered;
    const subscription = await registered.pushManager.getSubscription();
    return { supported, subscribed: subscription !== null, subscription };
  } catch (error) {
    console.error('[KR Push] Registration failed:', error);
    return { supported, error: messageOf(error) };
  }
}

async function subscribe(): Promise<Outcome> {
  // A call before `init` throws here, while `unsubscribe` answers with an error. Failures further
  // down come back as `success: false`.
  if (!registration) throw new Error('Push client not initialized. Call init() first.');
  const { pushManager } = registration;
  try {
    // A key that is already in the config is used as it is; a fetched one stays there for the next
    // call.
    config.vapidPublicKey ||= (await askJson<{ publicKey: string }>(`${config.apiBase}/vapid-key`, { mustSucceed: true })).publicKey;
    // Has to be asked before subscribing, because the browser hands back an existing subscription
    // if there is one. If the report fails, a new subscription is undone, but one from earlier is
    // left alone.
    const isNew = !(await pushManager.getSubscription());
    const subscription = await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: bytesOf(config.vapidPublicKey) });
    try {
      await report('subscribe', { subscription: subscription.toJSON(), platform: 'web', timestamp: Date.now() });
    } catch (error) {
      // The platform would never write to it.
      if (isNew) await subscription.unsubscribe();
      throw error;
    }
    return { success: true, subscription };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

async function unsubscribe(): Promise<Outcome> {
  if (!registration) return { success: false, error: 'Not initialized' };
  try {
    const subscription = await registration.pushManager.getSubscription();
    if (!subscription) return { success: true, wasSubscribed: false };
    // The browser can answer false without throwing, and the server is told only after a true. The
    // endpoint can still be read from the object afterwards.
    if (!(await subscription.unsubscribe())) return { success: false, error: 'Still subscribed' };
    await report('unsubscribe', { endpoint: subscription.endpoint });
    return { success: true, wasSubscribed: true };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

async function isSubscribed(): Promise<boolean> {
  return Boolean(await registration?.pushManager.getSubscription());
}

const report = (what: string, body: object) => askJson(`${config.apiBase}/${what}`, { body, mustSucceed: true });
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/**
 * `atob` knows the standard alphabet, so the two characters of the URL-safe one are swapped first.
 * Each character of its result is one byte: '-_8' becomes '+/8', which gives 251 and 255. Missing
 * padding is accepted.
 */
function bytesOf(base64url: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(base64url.replaceAll('-', '+').replaceAll('_', '/')), (character) => character.charCodeAt(0));
}
