import type { Map as MapInstance, Marker } from 'maplibre-gl';
import { kt2 } from '../browser/kt2.ts';
import { storedPosition } from '../browser/position.ts';
import type { LngLat } from '../lib/geo.ts';

/** The state record of the main map page. */
export interface MapPageState {
  map: MapInstance | null;
  view: string;
  /** The last known position. */
  userPos: LngLat | null;
  /** The last compass heading, degrees clockwise from north. */
  heading: number;
  /** Speed of the last accepted fix, whole mph. */
  speedMph: number;
  /** A limit that the driver set by hand, mph. */
  speedLimit: number | null;
  /** The camera follows the driver. */
  followUser: boolean;
  userLockedMap: boolean;
  dynamicSwitchEnabled: boolean;
  cameraStream: MediaStream | null;
  cameraReady: boolean;
  markerEl: HTMLCanvasElement | null;
  marker: Marker | null;
  /** Where the last camera move went. */
  _lastEasePos?: LngLat;
  _lastEaseBearing?: number;
  _lastMarkerBearing?: number;
  /** The map shows the way ahead until the driver moves, wherever the phone points. */
  facesWay?: boolean;
}

/** A fresh state record; an earlier one of that name belongs to another page's script. */
export function installState(): void {
  kt2()._gpsSubscribers ??= [];
  const state: MapPageState = {
    map: null,
    view: 'map',
    userPos: null,
    heading: 0,
    speedMph: 0,
    speedLimit: null,
    followUser: true,
    userLockedMap: true,
    dynamicSwitchEnabled: false,
    cameraStream: null,
    cameraReady: false,
    markerEl: null,
    marker: null,
  };
  window.KTState = window.S = state;
}

/** The page's state record; for code that only runs once the page has installed it. */
export function pageState(): MapPageState {
  if (!window.KTState) throw new Error('the map page has no state record yet');
  return window.KTState;
}

/** Where the driver was last, longitude first. A coordinate of 0 counts as none. */
export function lastPosition(): LngLat | null {
  const stored = storedPosition();
  const lat = Number(stored?.lat);
  const lng = Number(stored?.lng);
  return lat && lng ? [lng, lat] : null;
}
