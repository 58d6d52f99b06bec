import { type Positioned, placePosition } from './places/place-position.ts';

/**
 * The chosen destination on its way from the search page to the route picker and Open Drive. Four writers fill the
 * record differently (search, the route picker, its card component, the shell's storage layer); only `destination` is
 * common to all, so whoever reads it goes through `readPickerState`.
 */
export const PICKER_KEY = 'kt_route_picker_state_v1';

export interface PickedDestination {
  name: string;
  address: string;
  lat: number;
  lng: number;
  /** The same as `lng`. */
  lon: number;
  type: string;
  distanceMiles: number | null;
  durationMinutes: number | null;
}

/** What the search page writes: a destination and no route yet. */
export interface FreshPick {
  destination: PickedDestination;
  origin: null;
  selectedRoute: null;
  routes: [];
  /** Time of the choice, ms. */
  timestamp: number;
}

/** What the route picker keeps: which route is selected, without its line and steps. */
export interface RoutePick {
  destination: PickedDestination;
  origin: { lat: number; lng: number; label: string };
  selectedIndex: number;
  selectedMode: string;
  selectedRouteMeta: {
    name?: string;
    type?: string;
    /** Minutes and miles as shown; the exact values follow. */
    duration?: number;
    distance?: number;
    durationSeconds?: number;
    distanceMeters?: number;
    provider?: string;
    routeId?: string | null;
  };
  preferences: Record<string, boolean>;
  timestamp: number;
}

/** The few words about a route that the route card component leaves. */
export interface CardPick {
  type?: string;
  duration?: number | string;
  distance?: number | string;
  description?: string;
}

export interface PickerState {
  /** Null when nothing was picked, or a place without a position, which can't be driven to. */
  destination: PickedDestination | null;
  selectedRoute: CardPick | null;
  selectedRouteMeta: RoutePick['selectedRouteMeta'] | null;
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/** Reads any of the four shapes; fields of the record beyond the common ones stay as they are. */
export function readPickerState(stored: unknown): PickerState & Record<string, unknown> {
  const record = isRecord(stored) ? stored : {};
  const place = isRecord(record['destination']) ? (record['destination'] as Partial<PickedDestination> & Positioned) : null;
  const position = placePosition(place);
  return {
    ...record,
    destination:
      place && position
        ? {
            address: '',
            type: 'place',
            distanceMiles: null,
            durationMinutes: null,
            ...place,
            name: place.name || 'Selected destination',
            ...position,
            lon: position.lng,
          }
        : null,
    selectedRoute: (record['selectedRoute'] as CardPick | null | undefined) ?? null,
    selectedRouteMeta: (record['selectedRouteMeta'] as RoutePick['selectedRouteMeta'] | undefined) ?? null,
  };
}
