import type { PhoneState } from './state.ts';

/** Storage that is full, or blocked for some keys. */
export function installStorage(state: PhoneState): void {
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (key, value) {
    if (state.unwritable.includes(key) || state.unwritable.includes('*')) {
      throw new DOMException(`Setting the value of '${key}' exceeded the quota.`, 'QuotaExceededError');
    }
    setItem.call(this, key, value);
  };
}
