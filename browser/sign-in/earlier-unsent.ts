import { PROFILE_KEY } from '../../lib/driver-profile.ts';
import { changedFields, EYE_DEFAULTS, EYE_FIELDS, NAV_DEFAULTS, toBackend } from '../../lib/driver-settings.ts';
import { type Change, withLater } from '../../lib/outbox.ts';
import { deviceStore } from '../storage.ts';

/* What earlier versions left unsent, each of its keepers in a form of its own. It is taken over once. */

function take(key: string): string | null {
  const text = deviceStore.readText(key);
  if (text !== null) deviceStore.remove(key);
  return text;
}

function takeJson<T>(key: string): T | null {
  const record = deviceStore.readJson<T>(key);
  take(key);
  return record;
}

/** The time and the name, or the name alone. */
function name(): Change[] {
  const text = take('kt_profile_name_unsent');
  if (!text) return [];
  const [, time, name] = /^(\d{13}) (.+)$/s.exec(text) ?? [];
  return [{ kind: 'name', of: 'name', at: time ? Number(time) : Date.now(), told: name ?? text }];
}

/** The time of each change and, unless it was of all, the fields, as in "1766534400000 avatar,bio;1766534500000 phone". */
function profile(): Change[] {
  const all = () => Object.keys(deviceStore.readJson<object>(PROFILE_KEY) ?? {}).join();
  return (take('kt_profile_unsent') ?? '').split(';').flatMap((change) => {
    const [time, fields = all()] = change.split(' ');
    return time ? fields.split(',').map((of): Change => ({ kind: 'profile', of, at: Number(time) })) : [];
  });
}

/** The time of each field, or one for all, which says nothing of those that are as on any phone. Two records had some fields of one name. */
function settings(): Change[] {
  const times = takeJson<Record<string, number> | number>('kt_settings_unsent') ?? {};
  const { navSettings } = toBackend(NAV_DEFAULTS, EYE_DEFAULTS);
  const timesIn = (key: string, defaults: object): Record<string, number> => {
    if (typeof times !== 'number') return times;
    const switched = changedFields<object>(defaults, deviceStore.readJson<object>(key) ?? {});
    return Object.fromEntries(Object.keys(switched).map((name) => [name, times]));
  };
  const changed = (block: string, times: Record<string, number>, names: Array<[theirs: string, ours: string]>) =>
    names.flatMap(([theirs, ours]): Change[] => (times[ours] ? [{ kind: 'settings', of: `${block}.${theirs}`, at: times[ours] }] : []));
  const navNames = Object.keys({ ...navSettings, avoidFerries: false }).map((name): [string, string] => [name, name]);
  return [
    ...changed('navSettings', timesIn('kt_nav_settings_v1', NAV_DEFAULTS), navNames),
    ...changed('eyeSettings', timesIn('kt_korvel_eye_settings_v1', EYE_DEFAULTS), Object.entries(EYE_FIELDS)),
  ];
}

/** What the backend had; the time of what differs from it is unknown. */
function onePageSettings(): Change[] {
  const sent = takeJson<Record<string, unknown>>('kt_settings_sent');
  const own = deviceStore.readJson<Record<string, unknown>>('kt_settings') ?? {};
  return Object.keys(sent ? own : {}).flatMap((of): Change[] => (own[of] === sent![of] ? [] : [{ kind: 'one-page settings', of, at: Date.now() }]));
}

/** What phone and account had in common, by driver. Whether anything has been changed since, the next look at the account tells. */
function places(): Change[] {
  const common = takeJson<object>('kt_saved_places_common');
  if (!common) return [];
  deviceStore.writeJson('kt_places_in_common', { ...common, ...deviceStore.readJson<object>('kt_places_in_common') });
  return [{ kind: 'places', of: 'places', at: Date.now() }];
}

interface EarlierVote {
  id: string;
  choice: string;
  at: number;
}

const VOTES_LASTED_MS = 6 * 3_600_000;

function votes(): Change[] {
  const votes = takeJson<EarlierVote[]>('kt_hazard_votes') ?? [];
  return votes.map(({ id, choice, at }) => ({ kind: 'vote', of: id, at, told: { vote: choice, lastsMs: VOTES_LASTED_MS } }));
}

export const takeEarlierChanges = (): Change[] =>
  [...name(), ...profile(), ...settings(), ...onePageSettings(), ...places(), ...votes()].reduce<Change[]>(
    (all, change) => withLater(all, [change]),
    [],
  );
