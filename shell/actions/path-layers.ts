const has = (text: string, ...parts: string[]) => parts.some((part) => text.includes(part));

/** Whether a layer of the map's style is in the way of somebody who travels like this; null for unknown ways to travel. */
export function isPathHidden(mode: string, layerId: string, sourceLayer = ''): boolean | null {
  const [id, source] = [layerId.toLowerCase(), sourceLayer.toLowerCase()];
  const isMotorway = (has(id, 'motorway') || has(source, 'motorway')) && !has(id, 'label', 'link');
  const isBikePath = has(id, 'cycle', 'bike') || has(source, 'cycle');
  const isWalkPath = has(id, 'footway', 'pedestrian', 'path', 'steps', 'sidewalk') || has(source, 'pedestrian');
  if (mode === 'car') return isBikePath || isWalkPath;
  if (mode === 'bike') return isMotorway;
  return mode === 'walk' ? false : null;
}
