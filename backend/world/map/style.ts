/*
 * Builds the MapLibre style of the map for day or night. Both share one list of layers and differ
 * in their palette, and in that minor roads have no casing at night. One vector source feeds all
 * layers but the background, and the list runs from bottom to top: ground, woods, parks and water,
 * then rail and roads, then buildings, glow and labels. Filters and expressions read properties
 * that the tile drawing writes, such as `class`, `ramp` and `render_height`, so a name changed
 * there must change here too.
 */
import type { ExpressionSpecification, LayerSpecification, StyleSpecification } from 'maplibre-gl';

const BASE = '/api/korvel-tambo/map';

/** Tiles hold everything from here on; the map enlarges them for closer views. */
export const LAST_TILE_ZOOM = 16;

/** Roads grow lighter with their importance: the route line stays three times as bright as any of them. */
const NIGHT = {
  ground: '#0e0819',
  wood: '#111428',
  park: '#12292a',
  water: '#15305f',
  building: '#231838',
  buildingTop: '#3a2c5c',
  casing: '#08040f',
  minor: '#4d4468',
  tertiary: '#554b72',
  secondary: '#5e547c',
  primary: '#675d87',
  highway: '#726894',
  rail: '#6a5f80',
  streetName: '#ffffff',
  parkName: '#8fd6b8',
  townName: '#efe6ff',
  halo: '#0e0819',
  town: '#a98bff',
  sky: '#120a24',
  horizon: '#2a1650',
};
/**
 * Taken from NIGHT, so that a colour added there doesn't compile until DAY has it as well.
 */
type Colours = typeof NIGHT;

/** Light ground and roads that are lighter still, each with a dark rim: they read in sunlight, and so does a dark route line. */
const DAY: Colours = {
  ground: '#e9e7ef',
  wood: '#d3e6cf',
  park: '#c3e2bd',
  water: '#9cc6ee',
  building: '#d6d2e0',
  buildingTop: '#bdb6cf',
  casing: '#817a92',
  minor: '#ffffff',
  tertiary: '#ffffff',
  secondary: '#fff6d6',
  primary: '#ffe9a3',
  highway: '#ffcf70',
  rail: '#7c7590',
  streetName: '#17101f',
  parkName: '#14532d',
  townName: '#17101f',
  halo: '#ffffff',
  town: '#ffffff',
  sky: '#8ec5f5',
  horizon: '#dcecfb',
};

/**
 * Grows faster towards the upper stop, much as the map's scale does. With stops [13, 0.9] and [15,
 * 4], zoom 14 is (1.5 - 1) / (1.5² - 1) = 0.4 of the way and gives 2.14, where a straight line
 * would give 2.45. Stops must be in rising order of zoom; before the first and after the last the
 * value stays put.
 */
const byZoom = (...stops: [zoom: number, value: number][]): ExpressionSpecification =>
  ['interpolate', ['exponential', 1.5], ['zoom'], ...stops.flat()] as ExpressionSpecification;

/**
 * Without 'literal', MapLibre would read the list of classes as an expression and take its first
 * class for an operator.
 */
const isClass = (...classes: string[]): ExpressionSpecification => ['in', ['get', 'class'], ['literal', classes]];
const all = (...tests: ExpressionSpecification[]): ExpressionSpecification => ['all', ...tests];
/**
 * Asks for presence, not value: a road tagged `ramp: 0` would count as a ramp too.
 */
const isRamp: ExpressionSpecification = ['has', 'ramp'];
/**
 * A ramp carries the class of its highway, so without this test the wide highway layers would draw
 * it a second time.
 */
const noRamp: ExpressionSpecification = ['!', isRamp];

/**
 * One entry yields a fill and, in most cases, a casing. `color` is a key and not a colour, so the
 * same entry serves both palettes. `width` lists pixels by zoom and may start later than
 * `minzoom`: a trunk road shows from zoom 0 and keeps its 0.4 until zoom 2.
 */
interface RoadLook {
  id: string;
  filter: ExpressionSpecification;
  color: keyof Colours;
  minzoom: number;
  width: [zoom: number, value: number][];
}

/** From the smallest road to the largest, which lies on top. */
const ROADS: RoadLook[] = [
  { id: 'minor', filter: isClass('minor'), color: 'minor', minzoom: 13, width: [[13, 0.9], [15, 4], [17, 15], [19, 50]] },
  { id: 'tertiary', filter: isClass('tertiary'), color: 'tertiary', minzoom: 12, width: [[12, 0.8], [15, 5], [17, 18], [19, 58]] },
  { id: 'secondary', filter: isClass('secondary'), color: 'secondary', minzoom: 11, width: [[11, 0.8], [14, 4], [17, 23], [19, 74]] },
  { id: 'primary', filter: isClass('primary'), color: 'primary', minzoom: 11, width: [[11, 1.2], [14, 5], [17, 28], [19, 86]] },
  { id: 'ramp', filter: all(isClass('motorway', 'trunk'), isRamp), color: 'highway', minzoom: 13, width: [[13, 0.8], [15, 3.4], [17, 12], [19, 40]] },
  { id: 'highway', filter: all(isClass('trunk'), noRamp), color: 'highway', minzoom: 0, width: [[2, 0.4], [8, 1], [12, 1.8], [14, 3.6], [17, 22], [19, 70]] },
  { id: 'motorway', filter: all(isClass('motorway'), noRamp), color: 'highway', minzoom: 0, width: [[2, 0.5], [8, 1.6], [12, 2.4], [14, 4.4], [17, 26], [19, 80]] },
];

/**
 * Roads reach the tile as separate lines, cell by cell; round caps fill the notch where two of
 * them meet at an angle.
 */
const round = { 'line-cap': 'round', 'line-join': 'round' } as const;
const source = 'openmaptiles';

/**
 * All casings come before all fills, so that at a junction no road's dark rim cuts across the
 * surface of another. Within each group the order of ROADS holds. The test for DAY compares the
 * object itself, so a copy of that palette would lose the casing of minor roads.
 */
function roadLayers(colours: Colours): LayerSpecification[] {
  const common = { type: 'line', source, 'source-layer': 'transportation', layout: round } as const;
  // The factor lets the rim grow with the road, and the constant keeps it visible on thin ones. A
  // minor road 15 wide at zoom 17 gets a casing of 15 * 1.16 + 1.2 = 18.6, which is 1.8 on either
  // side. Below zoom 12 roads have no casing.
  return [
    ...ROADS.filter(({ id }) => colours === DAY || id !== 'minor').map(({ id, filter, minzoom, width }): LayerSpecification => ({
      ...common,
      id: `road-${id}-casing`,
      filter,
      minzoom: Math.max(minzoom, 12),
      paint: { 'line-color': colours.casing, 'line-width': byZoom(...width.map(([zoom, value]) => [zoom, value * 1.16 + 1.2] as [number, number])) },
    })),
    ...ROADS.map(({ id, filter, minzoom, width, color }): LayerSpecification => ({
      ...common,
      id: `road-${id}`,
      filter,
      minzoom,
      paint: { 'line-color': colours[color], 'line-width': byZoom(...width) },
    })),
  ];
}

/**
 * Water comes in two shapes, told apart by geometry: river beds as polygons in close tiles, plain
 * lines in distant ones. Buildings start at zoom 15, where the tiles begin to hold them, and fade
 * in up to 15.7 instead of popping up. Among road names a lower sort key is placed first, so a
 * motorway's name wins the space over a side street's.
 */
export function mapStyle(light: 'day' | 'night'): StyleSpecification {
  const colours = light === 'day' ? DAY : NIGHT;
  return {
    version: 8,
    name: `Korvel Tambo ${light} drive`,
    // Who draws on a dark map takes light colours.
    metadata: { 'kt:dark': light === 'night' },
    sources: {
      [source]: { type: 'vector', tiles: [`${BASE}/tiles/{z}/{x}/{y}.pbf`], minzoom: 0, maxzoom: LAST_TILE_ZOOM },
    },
    sky: {
      'sky-color': colours.sky,
      'horizon-color': colours.horizon,
      'fog-color': colours.ground,
      'sky-horizon-blend': 0.7,
      'horizon-fog-blend': 0.6,
      'fog-ground-blend': 0.75,
    },
    layers: [
      { id: 'background', type: 'background', paint: { 'background-color': colours.ground } },
      { id: 'landcover-wood', type: 'fill', source, 'source-layer': 'landcover', paint: { 'fill-color': colours.wood, 'fill-antialias': false } },
      { id: 'landuse-park', type: 'fill', source, 'source-layer': 'landuse', paint: { 'fill-color': colours.park } },
      { id: 'water', type: 'fill', source, 'source-layer': 'water', filter: ['==', ['geometry-type'], 'Polygon'], paint: { 'fill-color': colours.water } },
      {
        id: 'waterway',
        type: 'line',
        source,
        'source-layer': 'water',
        filter: ['==', ['geometry-type'], 'LineString'],
        paint: { 'line-color': colours.water, 'line-width': byZoom([7, 1], [12, 3]) },
      },
      {
        id: 'rail',
        type: 'line',
        source,
        'source-layer': 'transportation',
        filter: isClass('rail'),
        minzoom: 12,
        paint: { 'line-color': colours.rail, 'line-width': byZoom([12, 0.6], [17, 4]), 'line-dasharray': [3, 2] },
      },
      ...roadLayers(colours),
      {
        id: 'building',
        type: 'fill-extrusion',
        source,
        'source-layer': 'building',
        minzoom: 15,
        paint: {
          'fill-extrusion-color': ['interpolate', ['linear'], ['get', 'render_height'], 4, colours.building, 40, colours.buildingTop],
          'fill-extrusion-height': ['get', 'render_height'],
          'fill-extrusion-base': ['get', 'render_min_height'],
          'fill-extrusion-opacity': ['interpolate', ['linear'], ['zoom'], 15, 0, 15.7, 0.85],
        },
      },
      {
        id: 'town-glow',
        type: 'circle',
        source,
        'source-layer': 'place',
        maxzoom: 11,
        paint: {
          'circle-color': colours.town,
          'circle-blur': 1,
          'circle-opacity': 0.55,
          'circle-radius': ['interpolate', ['linear'], ['zoom'], 2, ['*', 6, ['get', 'glow']], 5, ['*', 13, ['get', 'glow']], 10, ['*', 17, ['get', 'glow']]],
        },
      },
      {
        id: 'road-label',
        type: 'symbol',
        source,
        'source-layer': 'transportation_name',
        minzoom: 13,
        layout: {
          'symbol-placement': 'line',
          'symbol-spacing': 320,
          'text-field': ['get', 'name'],
          'text-size': byZoom([13, 11], [16, 14], [18, 19]),
          'text-max-angle': 30,
          'text-pitch-alignment': 'viewport',
          'text-padding': 6,
          'symbol-sort-key': ['match', ['get', 'class'], 'motorway', 0, 'trunk', 1, 'primary', 2, 'secondary', 3, 'tertiary', 4, 5],
        },
        paint: { 'text-color': colours.streetName, 'text-halo-color': colours.halo, 'text-halo-width': 2 },
      },
      {
        id: 'park-label',
        type: 'symbol',
        source,
        'source-layer': 'poi',
        filter: isClass('park'),
        minzoom: 14,
        layout: { 'text-field': ['get', 'name'], 'text-size': 13, 'text-max-width': 7 },
        paint: { 'text-color': colours.parkName, 'text-halo-color': colours.halo, 'text-halo-width': 1.5 },
      },
      {
        id: 'town-label',
        type: 'symbol',
        source,
        'source-layer': 'place',
        maxzoom: 15,
        layout: {
          'text-field': ['get', 'name'],
          'text-size': ['interpolate', ['linear'], ['zoom'], 2, 12, 8, ['match', ['get', 'rank'], 1, 17, 2, 16, 3, 14, 12], 14, 19],
          'symbol-sort-key': ['get', 'rank'],
          'text-padding': 8,
        },
        paint: { 'text-color': colours.townName, 'text-halo-color': colours.halo, 'text-halo-width': 1.6 },
      },
    ],
  };
}
