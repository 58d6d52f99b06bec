/*
 * The driver's navigation and co-pilot settings: what each is at first, and the name under which the backend is told of it.
 * Without a name it stays on the phone. From there the co-pilot's follow the driver to the next phone; of the navigation
 * settings only `ROUTE_WISHES` do.
 */
const NAV = {
  voiceGuidance: { first: true, sentAs: 'voiceGuidance' },
  speedLimitAlerts: { first: true, sentAs: 'speedLimitAlerts' },
  laneGuidance: { first: true, sentAs: 'laneGuidance' },
  announceTraffic: { first: true, sentAs: 'announceTraffic' },
  avoidHighways: { first: false, sentAs: 'avoidHighways' },
  allowTolls: { first: false, sentAs: 'allowTolls' },
  preferScenic: { first: false, sentAs: 'preferScenic' },
};

const EYE = {
  voice: { first: 'korvel', sentAs: null },
  persona: { first: 'calm', sentAs: 'personality' },
  voiceGuidance: { first: true, sentAs: 'voiceEnabled' },
  korvelEyeAwareness: { first: false, sentAs: null },
  listen: { first: false, sentAs: 'listeningMode' },
  wake: { first: true, sentAs: null },
  hazard: { first: true, sentAs: 'hazardAlerts' },
  confirm: { first: true, sentAs: null },
  messaging: { first: false, sentAs: 'messagingAlerts' },
  reminders: { first: true, sentAs: null },
};

type Settings = Record<string, { first: string | boolean; sentAs: string | null }>;
type Chosen<Known extends Settings> = { [Name in keyof Known]: Known[Name]['first'] };

const firstOf = <Known extends Settings>(known: Known) =>
  Object.fromEntries(Object.entries(known).map(([name, { first }]) => [name, first])) as Chosen<Known>;

export const NAV_DEFAULTS = firstOf(NAV);
export const EYE_DEFAULTS = firstOf(EYE);

/** `allowTolls` is the truth; `avoidTolls` is its echo, written by the route picker. Ferries are a switch of the one-page app. */
export type NavSettings = typeof NAV_DEFAULTS & { avoidTolls?: boolean; avoidFerries?: boolean };
export type EyeSettings = typeof EYE_DEFAULTS;

/** What a driver wants of every route, and what the one-page app calls it. It holds on all their phones, as they said last. */
export const ROUTE_WISHES = {
  avoidHighways: 'avoid_highways',
  allowTolls: 'avoid_tolls',
  avoidFerries: 'avoid_ferries',
  preferScenic: 'prefer_scenic',
} as const;

/** The same wishes as the one-page app's settings say them; of those that aren't there, nothing. */
export function onePageWishes(nav: Record<string, unknown>): Record<string, boolean> {
  const known = Object.entries(ROUTE_WISHES).filter(([name]) => typeof nav[name] === 'boolean');
  return Object.fromEntries(known.map(([name, theirs]) => [theirs, name === 'allowTolls' ? !nav[name] : (nav[name] as boolean)]));
}

/** The same as a request for a route says them. */
export const routePreferences = ({ avoidHighways, allowTolls, avoidFerries, preferScenic }: NavSettings) => ({
  avoidHighways: Boolean(avoidHighways),
  allowTolls: Boolean(allowTolls),
  avoidTolls: !allowTolls,
  avoidFerries: Boolean(avoidFerries),
  preferScenic: Boolean(preferScenic),
});

/** The backend knows two of them by words of its own. */
function sent(name: string, first: string | boolean, value: unknown): unknown {
  if (name === 'listeningMode') return value ? 'active' : 'passive';
  if (typeof first === 'string') return value || first;
  return first ? value !== false : Boolean(value);
}

const sentOf = (known: Settings, chosen: Record<string, unknown>): Record<string, unknown> =>
  Object.fromEntries(Object.entries(known).flatMap(([name, { first, sentAs }]) => (sentAs ? [[sentAs, sent(sentAs, first, chosen[name])]] : [])));

/** The settings as the backend keeps them. */
export const toBackend = (nav: NavSettings, eye: EyeSettings) => ({
  navSettings: { ...sentOf(NAV, nav), ...(nav.avoidFerries !== undefined && { avoidFerries: Boolean(nav.avoidFerries) }) },
  eyeSettings: sentOf(EYE, eye),
});

/** The names under which the backend has fields of a record. */
export function namesAtBackend(block: 'navSettings' | 'eyeSettings', fields: string[]): string[] {
  const known: Settings = block === 'navSettings' ? NAV : EYE;
  return fields.flatMap((field) => (block === 'navSettings' && field in ROUTE_WISHES ? field : (known[field]?.sentAs ?? [])));
}

export type BackendSettings = { [Block in keyof ReturnType<typeof toBackend>]?: Record<string, unknown> };

const ROUTE_FIELDS = Object.fromEntries(Object.keys(ROUTE_WISHES).map((name) => [name, name]));
/** The backend's names for fields of the device's record. */
export const EYE_FIELDS: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(EYE).flatMap(([name, { sentAs }]) => (sentAs ? [[sentAs, name]] : [])),
);

/** Lays a reply's fields over the device's records. Only the route choices of the navigation block are taken. */
export function fromBackend(reply: BackendSettings, nav: NavSettings, eye: EyeSettings) {
  const take = (block: Record<string, unknown> | undefined, fields: Record<string, string>) =>
    Object.fromEntries(
      Object.entries(fields)
        .filter(([theirs]) => block?.[theirs] !== undefined)
        .map(([theirs, ours]) => [ours, theirs === 'listeningMode' ? block![theirs] === 'active' : block![theirs]]),
    );
  return {
    nav: { ...nav, ...take(reply.navSettings, ROUTE_FIELDS) },
    eye: { ...eye, ...take(reply.eyeSettings, EYE_FIELDS) },
  };
}

export function changedFields<T extends object>(before: T, now: T): Partial<T> {
  return Object.fromEntries(Object.entries(now).filter(([field, value]) => value !== before[field as keyof T])) as Partial<T>;
}
