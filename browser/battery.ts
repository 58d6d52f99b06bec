export interface BatteryReading {
  /** 0 to 1. */
  level: number;
  charging: boolean;
}

interface BatteryManager extends EventTarget, BatteryReading {}

/** Tells the battery's charge now and at every change, or null once when the web view keeps it to itself. */
export function watchBattery(tell: (reading: BatteryReading | null) => void): void {
  const phone = navigator as Navigator & { getBattery?: () => Promise<BatteryManager> };
  if (!phone.getBattery) {
    tell(null);
    return;
  }
  phone.getBattery().then(
    (battery) => {
      const read = () => tell({ level: Number(battery.level), charging: battery.charging });
      read();
      battery.addEventListener('levelchange', read);
      battery.addEventListener('chargingchange', read);
    },
    () => tell(null),
  );
}
