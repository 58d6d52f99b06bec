import type { Map as MapInstance } from 'maplibre-gl';

/** Where the apps' pages keep their maps. */
interface MapHolders {
  KTState?: { map?: MapInstance | null };
  KTMap?: { map: MapInstance | null };
  KT_V2_MAP?: MapInstance;
}

const maps = () => {
  const { KTState, KTMap, KT_V2_MAP } = window as MapHolders;
  return [KTState?.map, KTMap?.map, KT_V2_MAP].filter((map) => !!map);
};

/** Maps always load and move, but draw only when somebody looks: that is most of their work. */
export function drawMaps(isSeen: boolean): void {
  for (const map of maps()) {
    const isDrawing = !Object.hasOwn(map.painter, 'render');
    if (isSeen && !isDrawing) {
      Reflect.deleteProperty(map.painter, 'render');
      map.triggerRepaint();
    }
    if (!isSeen && isDrawing) map.painter.render = () => {};
  }
}

/** True once every map has its style and all of its tiles. What the app itself puts on a map may change all the time. */
export const hasLoadedMaps = () =>
  maps().every((map) => {
    const style = map.getStyle();
    return style && Object.entries(style.sources).every(([id, { type }]) => type === 'geojson' || map.isSourceLoaded(id));
  });
