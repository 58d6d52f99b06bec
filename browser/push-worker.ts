/** The sister platform's worker for push notifications. It has a scope of its own and serves no page from a cache. */
export const PUSH_WORKER = '/room/push-worker.js';

export const isPushWorker = ({ scope }: ServiceWorkerRegistration): boolean => new URL('.', new URL(PUSH_WORKER, location.origin)).href === scope;
