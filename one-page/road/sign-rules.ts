/** Always there for who drives; the rest would hide the road. */
const FOR_DRIVERS = ['traffic_signals', 'stop', 'yield', 'do_not_enter', 'level_crossing', 'one_way', 'school_zone'];

/** For who stands and looks around: from which zoom on a sign shows. */
const LEAST_ZOOMS: Record<string, number> = {
  school_zone: 0,
  traffic_signals: 15.2,
  stop: 15.2,
  yield: 15.2,
  do_not_enter: 15.2,
  one_way: 16,
  crossing: 16.5,
  level_crossing: 16.5,
  traffic_calming: 16.5,
  speed_camera: 16.5,
};

export function shouldShow(type: string, zoom: number, isDriving: boolean): boolean {
  if (isDriving) return FOR_DRIVERS.includes(type) || zoom >= 17;
  return zoom >= (LEAST_ZOOMS[type] ?? 17.5);
}
