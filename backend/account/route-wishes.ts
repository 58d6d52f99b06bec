import { ROUTE_WISHES } from '../../lib/driver-settings.ts';
import type { Records } from '../database.ts';
import { changedAt, type Fields, readFields } from '../input.ts';
import { keptBlocks } from './kept-blocks.ts';

const BLOCK = 'route-wishes';

interface Wish {
  value: boolean;
  /** When the driver said so, in ms. */
  at: number;
}
type Wishes = Record<string, Wish>;

/** What drivers want of every route. The last word counts on all their phones, however late it arrives. */
export function routeWishes(records: Records) {
  const blocks = keptBlocks(records);
  const leave = records.prepare(`
    INSERT OR REPLACE INTO driver_settings (device_id, block, fields)
    SELECT session.device_id, block, fields FROM signed_in_devices AS session JOIN driver_accounts USING (email)
      JOIN driver_settings AS accounts ON accounts.device_id = profile_id AND block = '${BLOCK}' WHERE email = ?`);

  const read = (owner: string) => blocks.read<Wishes>(owner, BLOCK);
  const add = (owner: string, news: Wishes): void => {
    const known = read(owner);
    const later = Object.entries(news).filter(([name, { at }]) => at >= (known[name]?.at ?? 0));
    if (later.length) blocks.write(owner, BLOCK, { ...known, ...Object.fromEntries(later) });
  };

  return {
    of: (owner: string): Fields => Object.fromEntries(Object.entries(read(owner)).map(([name, { value }]) => [name, value])),
    /** Phones send all their settings at once: only what has just been changed there is the driver's word. */
    hear(owner: string, settings: unknown, unsentFor: unknown): void {
      const [values, waited] = [readFields(settings), readFields(unsentFor)];
      const news = Object.keys(ROUTE_WISHES).flatMap((name) => {
        const [value, at] = [values[name], changedAt(waited[name])];
        return typeof value === 'boolean' && at !== null ? [[name, { value, at }] as const] : [];
      });
      add(owner, Object.fromEntries(news));
    },
    /** The phones of an account that are about to be signed out go on avoiding what the driver avoids. */
    leaveWithPhones: (email: string) => void leave.run(email),
    join(phone: string, account: string): void {
      add(account, read(phone));
      blocks.drop(phone, BLOCK);
    },
  };
}
