/*
 * Derives what is shown from a base map's kind and the vendor's token, by lookups in one table. A
 * reply first becomes a token, the token decides whether the kind may stand or gives way to the
 * free map, and the resulting kind yields the button's text and the map's style.
 */
import type { StyleSpecification } from 'maplibre-gl';
import { outside } from '../browser/page/addresses.ts';
import { freeMapStyle } from '../browser/map/map-light.ts';

/**
 * The free map must stay first, since buttonTextOf falls back to entry 0; its null vendorStyle
 * sends styleOf to the free style.
 */
export const BASE_MAPS = [
  { kind: 'free', menuText: 'Free Map', buttonText: 'Free Map', vendorStyle: null },
  { kind: 'mapbox-nav', menuText: 'Mapbox Navigation', buttonText: 'Mapbox Nav', vendorStyle: 'navigation-day-v1' },
  { kind: 'mapbox-standard', menuText: 'Mapbox Streets', buttonText: 'Mapbox Streets', vendorStyle: 'streets-v12' },
  { kind: 'mapbox-satellite', menuText: 'Satellite Streets', buttonText: 'Satellite', vendorStyle: 'satellite-streets-v12' },
] as const;

export const FREE = 'free';

const baseMap = (kind: string) => BASE_MAPS.find((one) => one.kind === kind);

export const buttonTextOf = (kind: string): string => baseMap(kind)?.buttonText ?? BASE_MAPS[0].buttonText;

/** Vendor maps can't be had without their token. */
export const allowedKind = (kind: string, token: string): string => (token ? kind : FREE);

export interface TokenReply {
  hasToken?: boolean;
  token?: string;
}

/**
 * Both fields count: hasToken false with token 'a b' gives '', as does a null reply.
 */
export const tokenOf = (reply: TokenReply | null): string => (reply?.hasToken && reply.token) || '';

export function styleOf(kind: string, token: string): string | StyleSpecification {
  const vendorStyle = baseMap(kind)?.vendorStyle;
  if (!vendorStyle) return freeMapStyle();
  // The 512 in the path has to agree with tileSize below.
  const tiles = `${outside.mapboxApi}/styles/v1/mapbox/${vendorStyle}/tiles/512/{z}/{x}/{y}@2x`;
  return {
    version: 8,
    sources: {
      ktMapboxRasterV104C: {
        type: 'raster',
        tiles: [`${tiles}?access_token=${encodeURIComponent(token)}`],
        tileSize: 512,
        attribution: '© Mapbox © OpenStreetMap',
      },
    },
    layers: [
      { id: 'kt-mapbox-raster-layer-v104c', type: 'raster', source: 'ktMapboxRasterV104C', minzoom: 0, maxzoom: 22 },
    ],
  };
}
