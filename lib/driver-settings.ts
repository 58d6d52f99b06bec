/** The driver's navigation and co-pilot settings, and the form in which the backend keeps its copy of them. */
export const NAV_DEFAULTS = {
  voiceGuidance: true,
  speedLimitAlerts: true,
  laneGuidance: true,
  announceTraffic: true,
  avoidHighways: false,
  allowTolls: false,
  preferScenic: false,
};

export const EYE_DEFAULTS = {
  voice: 'korvel',
  persona: 'calm',
  voiceGuidance: true,
  korvelEyeAwareness: false,
  listen: false,
  wake: true,
  hazard: true,
  confirm: true,
  messaging: false,
  reminders: true,
};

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

/** The settings as the backend keeps them; the rest stays on the device. */
export function toBackend(nav: NavSettings, eye: EyeSettings) {
  return {
    navSettings: {
      avoidHighways: Boolean(nav.avoidHighways),
      allowTolls: Boolean(nav.allowTolls),
      preferScenic: Boolean(nav.preferScenic),
      ...(nav.avoidFerries !== undefined && { avoidFerries: Boolean(nav.avoidFerries) }),
      voiceGuidance: nav.voiceGuidance !== false,
      speedLimitAlerts: nav.speedLimitAlerts !== false,
      laneGuidance: nav.laneGuidance !== false,
      announceTraffic: nav.announceTraffic !== false,
    },
    eyeSettings: {
      voiceEnabled: eye.voiceGuidance !== false,
      listeningMode: eye.listen ? 'active' : 'passive',
      hazardAlerts: Boolean(eye.hazard),
      messagingAlerts: Boolean(eye.messaging),
      personality: eye.persona || 'calm',
    },
  };
}

/** The names under which the backend has fields of a record; what it doesn't have stays on the device. */
export function namesAtBackend(block: 'navSettings' | 'eyeSettings', fields: string[]): string[] {
  if (block === 'eyeSettings') return Object.entries(EYE_FIELDS).flatMap(([theirs, ours]) => (fields.includes(ours) ? [theirs] : []));
  return fields.filter((field) => field in ROUTE_WISHES || field in NAV_DEFAULTS);
}

export type BackendSettings = { [Block in keyof ReturnType<typeof toBackend>]?: Record<string, unknown> };

const ROUTE_FIELDS = Object.fromEntries(Object.keys(ROUTE_WISHES).map((name) => [name, name]));
/** The backend's names for fields of the device's record. */
export const EYE_FIELDS = {
  voiceEnabled: 'voiceGuidance',
  listeningMode: 'listen',
  hazardAlerts: 'hazard',
  messagingAlerts: 'messaging',
  personality: 'persona',
};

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
