import { Color } from '@maplibre/maplibre-gl-style-spec';
import type { LayerSpecification, StyleSpecification } from 'maplibre-gl';

type Paint = Record<string, unknown>;
/** From black, 0, to white, 1. */
type Lightness = (day: number) => number;

/** Areas lie in the dark, each with a hint of its colour. */
const GROUND: Lightness = (day) => 0.05 + 0.06 * day;
/** Roads are light by day, and their rims darker: so they are by night, far below the route line. */
const LINES: Lightness = (day) => Math.max(0.17, 0.34 - 0.9 * (1 - day));
const WRITING: Lightness = (day) => 0.95 - 0.15 * day;
const HALO: Lightness = () => 0.06;
const MOST_COLOUR = 0.45;
/** Green and blue tell woods and water; sand, yellow and grey become the app's own violet. */
const OWN_HUE = { from: 80, to: 250 };
const VIOLET = { hue: 262, saturation: 0.22 };
/** Of 1; less is grey. */
const COLOURED = 0.08;

/** Any style, made dark: only colours change, so that it shows the same things in the same places. */
export function nightStyle(style: StyleSpecification): StyleSpecification {
  return { ...style, sky: undefined, light: undefined, layers: style.layers.map(darken) };
}

function darken(layer: LayerSpecification): LayerSpecification {
  const paint = Object.fromEntries(Object.entries((layer.paint ?? {}) as Paint).map(([name, value]) => [name, recolour(value, lightnessOf(name))]));
  return {
    ...layer,
    paint: { ...UNSET[layer.type], ...paint, ...ALWAYS[layer.type], ...(isLabelled(layer) && { 'icon-opacity': 0 }) },
  } as LayerSpecification;
}

/** Of a road's number on its white shield, the number alone stays: shields are pictures, and would shine. */
const isLabelled = ({ type, layout }: LayerSpecification) => type === 'symbol' && layout !== undefined && 'text-field' in layout;

/** Where a style names no colour, it means black. */
const UNSET: Partial<Record<LayerSpecification['type'], Paint>> = {
  symbol: { 'text-color': '#f2ecff', 'text-halo-color': '#0e0819', 'text-halo-width': 1 },
};
/** Pictures and patterns have colours of their own. */
const ALWAYS: Partial<Record<LayerSpecification['type'], Paint>> = {
  raster: { 'raster-brightness-max': 0.25, 'raster-saturation': -0.4 },
  fill: { 'fill-pattern': undefined },
};

function lightnessOf(property: string): Lightness {
  if (property.endsWith('halo-color')) return HALO;
  if (property === 'text-color' || property === 'icon-color') return WRITING;
  return property === 'line-color' ? LINES : GROUND;
}

/** Colours may stand anywhere in an expression. */
function recolour(value: unknown, lightness: Lightness): unknown {
  if (Array.isArray(value)) return value.map((part) => recolour(part, lightness));
  if (value && typeof value === 'object') return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, recolour(part, lightness)]));
  const colour = typeof value === 'string' ? Color.parse(value) : undefined;
  return colour ? asNight(colour, lightness) : value;
}

function asNight({ r, g, b, a }: Color, lightness: Lightness): string {
  // Its parts come multiplied with its opacity.
  const [red, green, blue] = [r, g, b].map((part) => (a ? part / a : 0)) as [number, number, number];
  const [least, most] = [Math.min(red, green, blue), Math.max(red, green, blue)];
  const day = (least + most) / 2;
  const range = most - least;
  const saturation = range ? range / (1 - Math.abs(2 * day - 1)) : 0;
  const sixth = !range ? 0 : most === red ? ((green - blue) / range + 6) % 6 : most === green ? (blue - red) / range + 2 : (red - green) / range + 4;
  const hue = sixth * 60;
  const isKept = range > COLOURED && hue > OWN_HUE.from && hue < OWN_HUE.to;
  const night = isKept ? { hue, saturation: Math.min(saturation, MOST_COLOUR) } : VIOLET;
  const percent = (part: number) => `${Math.round(part * 100)}%`;
  return `hsla(${Math.round(night.hue)},${percent(night.saturation)},${percent(lightness(day) * (isKept ? 1.3 : 1))},${a})`;
}
