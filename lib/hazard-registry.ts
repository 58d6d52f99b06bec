/** A kind of hazard, as it is named to drivers. */
export interface HazardEntry {
  /**
   * `hazardName` compares it with a report's type exactly, capitals included.
   */
  key: string;
  label: string;
  /**
   * Unless given, it is the label with " Ahead" added, as in "Police Ahead". Traffic, objects and
   * animals bring their own.
   */
  aheadLabel: string;
  emoji: string;
  /**
   * Written in lower case throughout the registry.
   */
  aliases: string[];
}

/**
 * `aheadLabel` comes last so that entries can leave it out, and its default can use `label`
 * because that parameter stands before it. Only a missing value gets the default; an empty string
 * would be kept.
 */
export const hazardEntry = (key: string, label: string, emoji: string, aliases: string[], aheadLabel = `${label} Ahead`): HazardEntry => ({
  key,
  label,
  aheadLabel,
  emoji,
  aliases,
});

/** What drivers report with one tap; also the order in which aliases are looked for. */
export const HAZARD_REGISTRY: HazardEntry[] = [
  hazardEntry('police', 'Police', '🚔', ['cop', 'officer', 'law enforcement']),
  hazardEntry('accident', 'Accident', '💥', ['crash', 'collision', 'wreck']),
  hazardEntry('construction', 'Construction', '🚧', ['roadwork', 'road work', 'workers', 'work zone']),
  hazardEntry('traffic', 'Traffic', '🚦', ['slowdown', 'backup', 'jam', 'congestion'], 'Heavy Traffic Ahead'),
  hazardEntry('pothole', 'Pothole', '🕳️', ['hole', 'bump']),
  hazardEntry('object', 'Object in Road', '⚠️', ['debris', 'obstacle', 'something in road'], 'Object in Road'),
  hazardEntry('flooding', 'Flooding', '🌊', ['flood', 'water on road', 'flooded']),
  hazardEntry('animal', 'Animal', '🦌', ['deer', 'animal crossing'], 'Animal on Road'),
  hazardEntry('fire', 'Fire', '🔥', ['smoke', 'flames']),
  hazardEntry('closure', 'Road Closed', '⛔', ['road closed', 'lane closed', 'blocked', 'closure']),
  hazardEntry('disabled', 'Disabled Vehicle', '🚗', ['broken down', 'stalled', 'disabled car']),
];

/** The main pages' own types, and what drivers say of each: the first that matches is a report's type, all that match are its tags. */
export const SPOKEN_HAZARDS: Array<[key: string, label: string, words: string[]]> = [
  ['police', 'Police ahead', ['police', 'cop', 'state trooper', 'trooper', 'speed trap', 'radar']],
  ['construction', 'Construction ahead', ['construction', 'work zone', 'road work', 'crew', 'workers', 'cones', 'barrels']],
  ['lane_closed', 'Lane closed', ['lane closed', 'closed lane', 'right lane closed', 'left lane closed', 'lane closure']],
  ['accident', 'Accident ahead', ['accident', 'crash', 'wreck', 'collision']],
  ['pothole', 'Pothole ahead', ['pothole', 'hole in the road', 'road crater']],
  [
    'object_in_road',
    'Object in road',
    ['object', 'debris', 'trash', 'ladder', 'tire', 'box', 'branch', 'tree', 'tree limb', 'something in the road'],
  ],
  ['stalled_vehicle', 'Stalled vehicle', ['stalled', 'broken down', 'disabled vehicle', 'stuck car']],
  ['vehicle_on_shoulder', 'Vehicle on shoulder', ['shoulder', 'car on the side', 'vehicle on the side', 'pulled over']],
  ['flooding', 'Flooding ahead', ['flood', 'flooding', 'water across', 'standing water', 'washed out']],
  ['weather', 'Weather hazard', ['rain', 'raining', 'storm', 'hail', 'fog', 'weather', 'wind', 'snow']],
  ['ice', 'Ice ahead', ['ice', 'icy', 'black ice', 'slick']],
  ['road_closed', 'Road closed', ['road closed', 'blocked road', 'closure', 'detour']],
  ['animal', 'Animal near road', ['deer', 'animal', 'dog', 'cat', 'bear', 'moose', 'cow', 'horse']],
  ['pedestrian_hazard', 'Pedestrian hazard', ['pedestrian', 'person walking', 'people walking', 'walker', 'runner']],
  ['traffic_backup', 'Traffic backup', ['traffic', 'backup', 'backed up', 'jam', 'standstill', 'slowdown']],
  ['railroad_crossing_issue', 'Railroad issue', ['railroad', 'train crossing', 'rail crossing', 'tracks blocked']],
  ['low_visibility', 'Low visibility', ['low visibility', "can't see", 'foggy', 'smoke', 'whiteout']],
  ['fire_smoke', 'Fire or smoke', ['fire', 'smoke', 'burning']],
  ['emergency_vehicle', 'Emergency vehicle', ['ambulance', 'fire truck', 'emergency vehicle', 'ems']],
];

/** Of which a driver says nothing more. */
export const ANY_HAZARD = ['general_hazard', 'Hazard report'] as const;

/**
 * Only the first letter is changed, so 'lane_closure' becomes "Lane closure" and capitals further
 * on stay. An empty type gives an empty string.
 */
export const typeInWords = (type: string) => `${type.charAt(0).toUpperCase()}${type.slice(1).replaceAll('_', ' ')}`;

/** What a hazard is called, whichever page or service its type comes from. */
export function hazardName(type: string): string {
  // The general type is appended because it isn't in the spoken list. The pattern skips the key
  // and takes the label; with no match, the empty array leaves `title` undefined, so that the next
  // line can fall through.
  const [, title] = [...SPOKEN_HAZARDS, ANY_HAZARD].find(([key]) => key === type) ?? [];
  // The registry goes first, so 'animal' is "Animal" and not "Animal near road". 'ice' is only in
  // the spoken list, and a type in neither list, such as 'lane_closure', is put into words from
  // its key. Changing this order would rename types that both lists contain.
  const name = HAZARD_REGISTRY.find(({ key }) => key === type)?.label ?? title ?? typeInWords(type);
  // Turns "Ice ahead" into "Ice" and "Hazard report" into "Hazard", so that callers can add their
  // own words about where it is. The ending has to be in lower case and follow a space; names made
  // up from an unknown type lose it as well.
  return name.replace(/ (?:ahead|report)$/, '');
}
