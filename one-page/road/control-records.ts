/*
 * Brings road signs from different producers into one form and drops doubles. Overpass nodes,
 * asked for with the query built here, get a type from their tags and then pass the same check as
 * other records. What has an unknown type or no usable position becomes null, so callers have to
 * filter.
 */
import type { LatLng } from '../../lib/geo.ts';
import { distanceBetween } from '../../lib/geo.ts';
import { own } from '../../lib/own.ts';
import type { TrafficControl } from '../../lib/traffic-control.ts';

/** Signs that this page knows; other producers name some of them otherwise. */
const TYPES = [
  'traffic_signals',
  'stop',
  'yield',
  'crossing',
  'level_crossing',
  'traffic_calming',
  'speed_camera',
  'do_not_enter',
  'one_way',
  'school_zone',
];
const SYNONYMS: Record<string, string> = { railroad_crossing: 'level_crossing', railway_crossing: 'level_crossing', oneway: 'one_way' };
/** Two records of one kind so near to each other are one sign. */
const SAME_SIGN_M = 15;

export function toRoadControl(record: object): TrafficControl | null {
  const { type: named, lat: givenLat, lng: givenLng } = record as Record<string, unknown>;
  const type = own(SYNONYMS, String(named)) ?? String(named);
  // Number(null) would be 0, a real place on the map; NaN makes a missing coordinate fail the
  // check below.
  const [lat, lng] = [Number(givenLat ?? Number.NaN), Number(givenLng ?? Number.NaN)];
  // The record is spread first, so its other fields stay while the cleaned type and numbers win.
  return TYPES.includes(type) && Number.isFinite(lat) && Number.isFinite(lng) ? { ...record, type, lat, lng } : null;
}

/** Of two records of one sign the earlier stays. */
export function mergeRoadControls(controls: TrafficControl[]): TrafficControl[] {
  const merged: TrafficControl[] = [];
  for (const control of controls) {
    const isSame = (other: TrafficControl) =>
      other.type === control.type && distanceBetween(other.lat, other.lng, control.lat, control.lng) <= SAME_SIGN_M;
    // Compares with kept signs only. Of three stops in a line at 0, 10 and 20 m, the second goes
    // and the third stays, being 20 m from the first.
    if (!merged.some(isSame)) merged.push(control);
  }
  return merged;
}

export interface OverpassNode {
  id: number;
  lat: number;
  lon: number;
  tags?: Record<string, string>;
}

/**
 * The last entry has no value, so it matches a node with any kind of traffic calming.
 */
const TAGS = ['highway=traffic_signals', 'highway=stop', 'highway=give_way', 'highway=crossing', 'railway=level_crossing', 'traffic_calming'];

export function OVERPASS_QUERY({ lat, lng }: LatLng, radius: number): string {
  return `[out:json][timeout:12];(${TAGS.map((tag) => `node[${tag}](around:${radius},${lat},${lng});`).join('')});out;`;
}

/**
 * The order decides when a node has several tags: a crossing on a raised table is a 'crossing'.
 * 'stop' needs no test, as it is the one filter of the query left over at the end.
 */
export function roadControl({ id, lat, lon, tags = {} }: OverpassNode): TrafficControl | null {
  const { highway, railway, traffic_calming: calming } = tags;
  const type =
    highway === 'traffic_signals'
      ? 'traffic_signals'
      : railway === 'level_crossing' || railway === 'crossing'
        ? 'level_crossing'
        : highway === 'give_way'
          ? 'yield'
          : highway === 'crossing'
            ? 'crossing'
            : calming
              ? 'traffic_calming'
              : 'stop';
  return toRoadControl({ id: `osm_${id}`, type, lat, lng: lon, source: 'overpass' });
}
