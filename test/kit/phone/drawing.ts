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

/**
 * Maps draw only when somebody looks, and rest while time passes: they then move as the app tells them, but neither
 * load nor lay out what they would show. Together that is most of a page's work.
 */
export function attendToMaps({ isSeen, isResting }: { isSeen: boolean; isResting: boolean }): void {
  for (const map of maps()) {
    replace(map.painter, 'render', !isSeen && (() => {}));
    const rests = isResting && !isSeen && map._loaded;
    const hasRested = replace(map, '_render', rests && moveOnly);
    // It catches up with what it has missed.
    if (hasRested || isSeen) map.triggerRepaint();
  }
}

function moveOnly(this: MapInstance, time: number): MapInstance {
  this._renderTaskQueue.run(time);
  return this;
}

/** Lays a method over an object's own, or takes it away again; true when there was one to take away. */
function replace<T extends object, Name extends keyof T>(owner: T, name: Name, method: T[Name] | false): boolean {
  if (method) owner[name] = method;
  else return Object.hasOwn(owner, name) && Reflect.deleteProperty(owner, name);
  return false;
}

/** True once every map has its style and all of its tiles. What the app itself puts on a map may change all the time. */
export const hasLoadedMaps = () =>
  maps().every((map) => {
    const style = map.getStyle();
    return style && Object.entries(style.sources).every(([id, { type }]) => type === 'geojson' || map.isSourceLoaded(id));
  });
