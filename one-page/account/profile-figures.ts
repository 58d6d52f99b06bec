import { grouped } from '../../lib/figures.ts';

export interface ProfileRecord {
  /** Changes when the phone is signed in to an account, or out of it. */
  signedIn?: boolean;
  driverId?: string;
  name?: string;
  preferredName?: string;
  username?: string;
  avatar?: string;
  level?: number;
  title?: string;
  xp?: number;
  xpMax?: number;
  stats?: Partial<DriveStats>;
  savedPlaces?: ProfilePlace[];
  recentDestinations?: RecentTrip[];
}

export interface DriveStats {
  milesDriven: number;
  trips: number;
  hours: number;
  rating: number | null;
}

export interface ProfilePlace {
  place_id?: string;
  id?: string;
  icon?: string;
  name?: string;
  address?: string;
  lat?: number | null;
  lng?: number | null;
}

export interface RecentTrip {
  name?: string;
  address?: string;
  lat?: number;
  lng?: number;
  ts?: number;
  lastUsedAt?: number;
  useCount?: number;
  drivenAt?: number;
}

const LATELY_MS = 86_400_000;

export function recentTrips(stored: RecentTrip[], now: number): Array<RecentTrip & { useCount: number }> {
  return stored
    .map((trip) => ({ ...trip, ts: trip.ts ?? trip.lastUsedAt ?? now, useCount: trip.useCount || 1 }))
    .filter(({ ts }) => now - ts < LATELY_MS);
}

const UNKNOWN = '—';

/**
 * What the phone has counted itself is never less true than a record that lags behind. Without either nobody knows: a
 * driver of many miles mustn't read 0 where there is no connection.
 */
export function shownStats(own: Partial<DriveStats>, given?: Partial<DriveStats>) {
  const figure = (name: 'milesDriven' | 'trips' | 'hours') => (own[name] || given ? grouped(own[name] || given?.[name] || 0) : UNKNOWN);
  const rating = own.rating ?? given?.rating ?? 0;
  return { miles: figure('milesDriven'), trips: figure('trips'), hours: figure('hours'), rating: rating > 0 ? rating.toFixed(1) : UNKNOWN };
}

/** The bar ends where the level does. */
export function experience({ xp, xpMax }: Pick<ProfileRecord, 'xp' | 'xpMax'>): { width: string; text: string } {
  if (xp === undefined || !xpMax) return { width: '0%', text: '' };
  return { width: `${Math.min(100, (xp / xpMax) * 100)}%`, text: `${grouped(xp)} / ${grouped(xpMax)} XP` };
}
