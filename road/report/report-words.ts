/** What a driver's words say about a hazard: the first type that matches is its type, all that match are its tags. */
const HAZARD_TYPES: Array<[key: string, label: string, words: string[]]> = [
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

const wholeWords = (words: string[]) => new RegExp(`\\b(?:${words.join('|')})\\b`, 'i');

export interface HazardWords {
  type: string;
  label: string;
  tags: string[];
  /** The driver's words, else the label. */
  detail: string;
}

export function classifyHazardDetail(words: string): HazardWords {
  const found = HAZARD_TYPES.filter(([, , list]) => wholeWords(list).test(words));
  const [type, label] = found[0] ?? ['general_hazard', 'Hazard report'];
  return { type, label, tags: found.map(([key]) => key), detail: words.trim() || label };
}

export interface CameraIntent {
  action: 'delete' | 'save' | 'post';
  caption: string;
}

const DELETE = wholeWords(['delete', 'discard', 'trash', 'throw it away']);
const SAVE = wholeWords(['save', 'save it', 'keep it', 'private', 'trip memory']);
const POST = /\bpost|create\b/i;
const POST_VERBS = /\b(?:create|make|post|publish|share)\b/gi;
const POST_NOUNS = /\s*\b(?:(?:a|the)\s+)?(?:road feed post|feed post|post|video|picture|photo|this)\b/gi;

/** What to do with a capture. A word of posting beside "trash" or "save" means that it is to be seen. */
export function parseCameraIntent(words: string): CameraIntent {
  if (!POST.test(words)) {
    if (DELETE.test(words)) return { action: 'delete', caption: '' };
    if (SAVE.test(words)) return { action: 'save', caption: '' };
  }
  const caption = words.replace(POST_VERBS, '').replace(POST_NOUNS, '').replace(/^[,.\s]+/, '').replace(/\s+/g, ' ').trim();
  return { action: 'post', caption: caption || words.trim() };
}
