/*
 * Gives the page a battery that reads its level and charging from the shared phone state, so a
 * change replaces that state first and then tells listeners.
 */
import { Source } from './events.ts';
import type { PhoneState } from './state.ts';

class Battery extends Source {
  chargingTime = Infinity;
  dischargingTime = Infinity;

  constructor(private readonly state: PhoneState) {
    super();
  }

  get level(): number {
    return this.state.battery.level;
  }

  get charging(): boolean {
    return this.state.battery.charging;
  }
}

/** Returns what changes the battery. */
export function installBattery(state: PhoneState): (change: Partial<PhoneState['battery']>) => void {
  const battery = new Battery(state);
  Object.assign(Navigator.prototype, { getBattery: () => Promise.resolve(battery) });
  return (change) => {
    const before = state.battery;
    // A new object, so `before` keeps the old values to compare with: `{ level: 0.5 }` after 1
    // tells `levelchange` alone.
    state.battery = { ...before, ...change };
    if (battery.level !== before.level) battery.tell('levelchange');
    if (battery.charging !== before.charging) battery.tell('chargingchange');
  };
}
