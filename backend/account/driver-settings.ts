import { onePageWishes } from '../../lib/driver-settings.ts';
import type { Records } from '../database.ts';
import { OWNER, owners } from '../drivers.ts';
import { boundedJson, type Fields, plainFields, readFields } from '../input.ts';
import { routeWishes } from './route-wishes.ts';

/** Those of all pages, and the one-page app's own. */
const SHARED_BLOCKS = ['navSettings', 'eyeSettings'] as const;
const ONE_PAGE_BLOCK = 'one-page';
export const SETTINGS_BLOCKS = [...SHARED_BLOCKS, ONE_PAGE_BLOCK] as const;
/** A hundred times what today's switches need. */
const LARGEST_SETTINGS = 100_000;

type Settings = Partial<Record<(typeof SETTINGS_BLOCKS)[number], Fields>>;

/**
 * Each phone keeps its switches as they are, and the driver's next one begins with those chosen last. What the driver wants
 * of routes is the same on all of them.
 */
export function driverSettings(records: Records) {
  const ownerOf = owners(records);
  const wishes = routeWishes(records);
  // The phone's own come last, and win.
  const find = records.prepare<{ deviceId: string }, { block: keyof Settings; fields: string; isOwn: number }>(`
    SELECT block, fields, device_id = @deviceId AS isOwn FROM driver_settings
    WHERE device_id IN (@deviceId, ${OWNER}) AND block IN (${SETTINGS_BLOCKS.map((block) => `'${block}'`).join()})
    ORDER BY isOwn`);
  const save = records.prepare('INSERT OR REPLACE INTO driver_settings (device_id, block, fields) VALUES (@deviceId, @block, @fields)');
  const saveForNextPhone = records.prepare(`INSERT OR REPLACE INTO driver_settings (device_id, block, fields) VALUES (${OWNER}, @block, @fields)`);

  const stored = (deviceId: string) => {
    const settings: Settings = {};
    const own = new Set<string>();
    for (const { block, fields, isOwn } of find.all({ deviceId })) {
      settings[block] = { ...settings[block], ...(JSON.parse(fields) as Fields) };
      if (isOwn) own.add(block);
    }
    return { settings, own };
  };

  return {
    shared(deviceId: string): Settings {
      const { navSettings, eyeSettings } = stored(deviceId).settings;
      const routes = wishes.of(ownerOf(deviceId));
      return {
        ...((navSettings || Object.keys(routes).length > 0) && { navSettings: { ...navSettings, ...routes } }),
        ...(eyeSettings && { eyeSettings }),
      };
    },
    onePage(deviceId: string): Fields {
      const { settings, own } = stored(deviceId);
      // Where the one-page app is new, it goes on with what the driver has set on the other pages.
      const begin = own.has(ONE_PAGE_BLOCK) ? {} : onePageWishes(settings.navSettings ?? {});
      return { ...begin, ...settings[ONE_PAGE_BLOCK], ...onePageWishes(wishes.of(ownerOf(deviceId))) };
    },
    /** Lays the fields that were sent over the stored ones. */
    keep(deviceId: string, sent: Fields): void {
      const { settings } = stored(deviceId);
      const changed = sent.changedMsAgo ? Object.keys(readFields(sent.changedMsAgo)) : null;
      for (const block of SETTINGS_BLOCKS) {
        const fields = plainFields(sent[block]);
        // Phones send all at once, and may have no more than defaults where the driver has chosen something elsewhere.
        if (changed && block === 'navSettings') for (const name in settings[block]) if (!changed.includes(name)) delete fields[name];
        if (!Object.keys(fields).length) continue;
        const kept = { deviceId, block, fields: boundedJson({ ...settings[block], ...fields }, LARGEST_SETTINGS) };
        saveForNextPhone.run(kept);
        save.run(kept);
      }
      wishes.hear(ownerOf(deviceId), sent.navSettings, sent.changedMsAgo);
    },
  };
}
