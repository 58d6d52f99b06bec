import { changedFields, NAV_DEFAULTS, onePageWishes } from '../../lib/driver-settings.ts';
import type { Records } from '../database.ts';
import { owners } from '../drivers.ts';
import { changedAt, type Fields, plainFields, readFields } from '../input.ts';
import { keptBlocks } from './kept-blocks.ts';
import { routeWishes } from './route-wishes.ts';

/** Those of all pages, and the one-page app's own. */
const SHARED_BLOCKS = ['navSettings', 'eyeSettings'] as const;
const ONE_PAGE_BLOCK = 'one-page';
export const SETTINGS_BLOCKS = [...SHARED_BLOCKS, ONE_PAGE_BLOCK] as const;

type Block = (typeof SETTINGS_BLOCKS)[number];
type Settings = Partial<Record<Block, Fields>>;

/** When the driver chose what their next phone begins with, by block and name, in ms. */
const TIMES_BLOCK = 'settings-times';

/**
 * Each phone keeps its switches as they are, and the driver's next one begins with what they have chosen last: never with what
 * a phone has by default, which the apps don't agree on. What the driver wants of routes is the same on all of them.
 */
export function driverSettings(records: Records) {
  const ownerOf = owners(records);
  const wishes = routeWishes(records);
  const { read, write } = keptBlocks(records);
  /** The phone's own come last, and win. */
  const stored = (deviceId: string, block: Block): Fields => ({ ...read(ownerOf(deviceId), block), ...read(deviceId, block) });

  /** Lays what the driver has chosen over what they had, unless that was chosen later. */
  function leaveForNextPhone(owner: string, block: Block, fields: Fields, unsentFor: unknown): void {
    const waited = readFields(unsentFor);
    const times = read(owner, TIMES_BLOCK);
    const news = Object.keys(fields).flatMap((name) => {
      const at = changedAt(waited[name]);
      return at !== null && at >= Number(times[`${block}.${name}`] ?? 0) ? [{ name, at }] : [];
    });
    if (!news.length) return;
    write(owner, block, { ...read(owner, block), ...Object.fromEntries(news.map(({ name }) => [name, fields[name]])) });
    write(owner, TIMES_BLOCK, { ...times, ...Object.fromEntries(news.map(({ name, at }) => [`${block}.${name}`, at])) });
  }

  return {
    shared(deviceId: string): Settings {
      const [navSettings, eyeSettings] = SHARED_BLOCKS.map((block) => stored(deviceId, block));
      const nav = { ...navSettings, ...wishes.of(ownerOf(deviceId)) };
      return { ...(hasAny(nav) && { navSettings: nav }), ...(hasAny(eyeSettings!) && { eyeSettings }) };
    },
    onePage(deviceId: string): Fields {
      // Where the one-page app is new, it goes on with what the driver has set on the other pages. Earlier versions of those
      // sent their defaults, too.
      const isNew = !hasAny(read(deviceId, ONE_PAGE_BLOCK));
      const begin = isNew ? onePageWishes(changedFields<Fields>(NAV_DEFAULTS, stored(deviceId, 'navSettings'))) : {};
      return { ...begin, ...stored(deviceId, ONE_PAGE_BLOCK), ...onePageWishes(wishes.of(ownerOf(deviceId))) };
    },
    /** Lays the fields that were sent over the stored ones. Those that say how long ago they were changed are the driver's word. */
    keep(deviceId: string, sent: Fields): void {
      const owner = ownerOf(deviceId);
      const unsentFor = readFields(sent.unsentFor);
      for (const block of SETTINGS_BLOCKS) {
        const fields = plainFields(sent[block]);
        if (!hasAny(fields)) continue;
        if (owner !== deviceId) leaveForNextPhone(owner, block, fields, unsentFor[block]);
        write(deviceId, block, { ...read(deviceId, block), ...fields });
      }
      wishes.hear(owner, sent.navSettings, unsentFor.navSettings);
    },
  };
}

const hasAny = (fields: Fields) => Object.keys(fields).length > 0;
