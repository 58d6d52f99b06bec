/*
 * All that is known of each kind of hazard, a column for each reader. A new kind is a new row here and nothing else: it
 * doesn't compile before every column is filled. A reader that has nothing to do with a kind gets null or nothing.
 */

/** Words that stand for a kind in what somebody says or writes. Of kinds that fit, the one with the lowest rank counts. */
export interface Words {
  /**
   * Ranks count within one column alone: construction is 1 for wallEmoji, 2 for voice and 3 for
   * tap. Somebody who says "traffic backed up behind a crash" names traffic (voice rank 15) and an
   * accident (4), so it is an accident. ranked() sorts in ascending order and keeps the order of
   * the table's rows where ranks are equal, so two kinds should share a rank only where either
   * answer will do.
   */
  rank: number;
  /** Between bars, as in a pattern. */
  words: string;
}

/** Called by the names that reports bring: what is written otherwise gets what any hazard gets. */
type ByName<T> = Readonly<Record<string, T>>;

/**
 * What holds for a kind under whatever name it came. kindOf turns the name into a key first, and
 * label, inWords, lastsMin and danger are read by that key. It lowercases and trims the name but
 * changes nothing else, so names have to stand here in lower case, and spellings with underscores
 * and with spaces are separate entries, as 'object_in_road' and 'object in road' are. A name
 * belongs in one row only: in the map behind kindOf a later row would take it from an earlier one.
 */
export interface Known {
  /** What other pages and services call it, besides its key. */
  names: readonly string[];
  /** What drivers read. */
  label: string;
  /**
   * HAZARD_REGISTRY puts this one on the buttons. Badges, feed icons and wall emojis are columns
   * of their own and may differ: flooding is 🌊 here, 💧 in a feed and 🌦️ on the wall. A change here
   * doesn't reach those.
   */
  emoji: string;
  /** Within a sentence. */
  inWords: string;
  /** Which warnings come first where there are too many: 3 may kill, 1 is a nuisance. */
  danger: number;
  /** How long others may still meet it after somebody has seen it. */
  lastsMin: number;
}

/**
 * Two ways of finding a picture meet here. Badges are kept under exact names, so each spelling
 * that is to have one needs its own entry: traffic has its badge under 'traffic backup', with a
 * space. The other columns go by words found in a text and need a rank, since one text may fit
 * several kinds. Null keeps a kind out of such a column, because ranked() drops it.
 */
export interface Shown {
  /** On the main pages' map. */
  badges: ByName<string>;
  /** By what stands in the title of a feed's card. */
  feedIcon: (Words & { icon: string }) | null;
  /** By what a tile of the observation wall is about. */
  wallEmoji: (Words & { emoji: string }) | null;
  /**
   * Its words and ranks are not those of wallEmoji: 'stalled', 'blocked' and 'storm' stand only
   * here, and an accident has rank 5 here but 2 there. Kinds that share a rank also share the
   * label: disabled and vehicle_on_shoulder have 4 and 'Car on shoulder'; flooding, weather and
   * ice have 8 and 'Weather condition'. So it doesn't matter which of them is found first. Whoever
   * gives one of them another label has to give it another rank, too, or the order of rows
   * decides.
   */
  wallLabel: (Words & { label: string }) | null;
}

/**
 * Both columns go by names as written, not by kind. isUrgentName('object in road') is true, while
 * 'object_in_road' is the same kind but not urgent. For the same reason flooding lists its
 * sentences twice, under 'flooding' and 'flood'. Urgency is also apart from danger: police have
 * danger 1 and an override, fire has danger 3 and none. Neither follows from the other, so a new
 * kind needs a decision on each.
 */
export interface Warned {
  /** The names under which it is more urgent than the next maneuver. */
  overrides: readonly string[];
  /** What is said before a driver gets there. */
  warnings: ByName<readonly string[]>;
}

/**
 * One question may serve several classes: CAMERA_QUESTIONS has an entry for 'dog' and one for
 * 'cat', and both hold the same object. It should therefore be read and not changed, or the
 * question for the other class changes with it.
 */
export interface CameraQuestion {
  /**
   * A name as reports bring it, so kindOf has to know it, or it counts as a general hazard.
   * 'animal' and 'pedestrian' are keys of their rows and also the very spellings under which those
   * rows keep their badges, overrides and warnings. 'pedestrian_hazard' would be the same kind,
   * but without the badge and the override.
   */
  type: string;
  /**
   * isSaidByEye compares whole texts with this one, so case and punctuation count. After a change
   * of wording, reports that carry the former words are no longer recognised as the Eye's own.
   */
  description: string;
  /**
   * In miles per hour, while the distances in kinds.ts are in metres. Pedestrians have 10 and
   * animals 0.
   */
  aboveMph: number;
  /** People stand along every street. Animals are rare and beside the car for seconds: each one counts. */
  isRare: boolean;
}

/**
 * What drivers and cameras call a kind. For each kind, namesOf gathers the words of voice and
 * onePageVoice, the commands and the tap aliases, drops what is in onlyAnswers and splits the rest
 * by ofRoads. Of the object's words, 'box' is dropped, 'debris' and 'roadkill' are of roads, and
 * 'ladder' is met elsewhere, too. It cuts words at every bar, so a group such as (a|b) within them
 * would be torn apart. onlyAnswers is compared letter by letter, so a pattern has to be repeated
 * there exactly as it is written; ofRoads has to match a whole entry.
 */
export interface Reported {
  /** One button; the aliases are what it is called by voice. */
  tap: { rank: number; aheadLabel: string; aliases: readonly string[] } | null;
  /** What drivers answer to "What did you see?" on the main pages, and what is sent then. */
  voice: (Words & { type: string; label: string }) | null;
  /** The same on the one-page app. */
  onePageVoice: (Words & { type: string }) | null;
  /** What follows "report a …". */
  command: readonly string[];
  /** Of all the words in these columns, what only answers a question: nobody who says "slow" or "merge" reports anything. */
  onlyAnswers: string;
  /** Of the others, what is met on roads alone: who names it means the road. The rest counts where they say that it is there. */
  ofRoads: string;
  /** What detections call it, and what the driver is asked when the camera keeps seeing one of its classes. */
  camera: {
    /**
     * These name a kind and lead to no question, since CAMERA_QUESTIONS reads only classes and
     * question. Several labels may mean one kind: 'crash' and 'accident' are both an accident. A
     * kind may have labels without classes, as police do, or classes without labels, as animals
     * do.
     */
    labels: readonly string[];
    /**
     * Each becomes a key of CAMERA_QUESTIONS and is found only in the same spelling. A class
     * belongs to one kind: if two rows with questions listed it, the later row's question would
     * replace the earlier one's. At present the keys are 'dog', 'cat' and 'person'.
     */
    classes: readonly string[];
    /**
     * With null, the classes beside it are left out of CAMERA_QUESTIONS, so a kind that is to be
     * asked about needs both. The field can't be left out: null says that the matter was decided.
     */
    question: CameraQuestion | null;
  };
}

/** A vehicle that broke down may stand in a lane, so only a report of the shoulder names it. */
const stopped = (where: string) => [
  `{name}vehicle stopped ${where}ahead. {confidencePhrase}`,
  '{name}car reported ahead{side}. {confidencePhrase}',
  '{name}watch for a stopped vehicle ahead. {confidencePhrase}',
];
/**
 * One list for two names, 'object' and 'debris'; 'object in road' has sentences of its own. In all
 * these templates {name} and {side} touch the words beside them, so what is filled in has to bring
 * its own space or comma. {confidencePhrase} stands after a full stop as a sentence by itself,
 * while {confidencePhraseShort} goes inside one. To swap the two would break the grammar of what
 * is spoken.
 */
const DEBRIS = [
  '{name}debris reported in the road ahead. {confidencePhrase}',
  '{name}object in the road reported ahead. {confidencePhrase}',
  '{name}heads up — possible debris ahead{side}. {confidencePhrase}',
];
/** Whoever hears of danger has to know of which. */
const named = (danger: string) => [
  `{name}${danger} reported ahead. {confidencePhrase}`,
  `{name}heads up — possible ${danger} ahead. {confidencePhrase}`,
  `{name}${danger} reported ahead, {confidencePhraseShort}.`,
];
/**
 * In minutes, as lastsMin is. lastsMs makes milliseconds of it: an accident's 2 * HOUR is 120
 * minutes, or 7,200,000 ms. A value already in milliseconds would be multiplied once more.
 */
const HOUR = 60;
/**
 * 1440 minutes. Construction lasts three of these, 4320 minutes, and a pothole seven, 10,080
 * minutes.
 */
const DAY = 24 * HOUR;
/** For a kind that is met on roads alone. */
const ALL = '.*';
/**
 * The camera column of a kind that no camera tells of. Rows that have only labels spread it first
 * and put their labels after it; the other way round, the empty list would overwrite them. Several
 * rows hold this very object and the spread copies share its arrays, so adding to one of them in
 * place would add to all of these kinds.
 */
const UNSEEN = { labels: [], classes: [], question: null };

/**
 * It has no type of its own, so that HazardKey can be drawn from the rows; the columns are checked
 * where the four views below are assigned. That finds missing columns and wrong types, but not a
 * surplus column, which compiles unnoticed. The order of rows matters: HAZARD_KEYS follows it, it
 * decides between equal ranks, and in the maps built from it the later of two equal names wins.
 * The row 'hazard' has to stay, since kindOf falls back to it for every unknown name.
 */
const KINDS = {
  police: {
    names: [],
    label: 'Police',
    emoji: '🚔',
    inWords: 'police',
    danger: 1,
    lastsMin: 45,
    badges: { police: '🚔' },
    feedIcon: { rank: 2, words: 'police', icon: '🚔' },
    wallEmoji: { rank: 3, words: 'police|cop|officer', emoji: '🚓' },
    wallLabel: { rank: 2, words: 'police|cop|officer', label: 'Police reported' },
    overrides: ['police'],
    warnings: {
      police: [
        '{name}police spotted ahead. {confidencePhrase}',
        '{name}heads up — police were reported ahead{side}. {confidencePhrase}',
        '{name}possible police presence ahead{side}. {confidencePhrase}',
      ],
    },
    tap: { rank: 1, aheadLabel: 'Police Ahead', aliases: ['cop', 'officer', 'law enforcement'] },
    voice: { rank: 1, words: 'police|cop|state trooper|trooper|speed trap|radar', type: 'police', label: 'Police ahead' },
    onePageVoice: {
      rank: 1,
      words: 'police|cops?|officer|trooper|statey|state police|speed trap|radar|laser|hiding|pulling people over|on the side|pulled someone over|law enforcement',
      type: 'police',
    },
    command: ['police', 'cop'],
    onlyAnswers: 'laser|hiding|on the side|pulling people over|pulled someone over',
    ofRoads: ALL,
    camera: { ...UNSEEN, labels: ['police'] },
  },
  accident: {
    names: [],
    label: 'Accident',
    emoji: '💥',
    inWords: 'an accident',
    danger: 3,
    lastsMin: 2 * HOUR,
    badges: { accident: '💥' },
    feedIcon: { rank: 6, words: 'accident', icon: '💥' },
    wallEmoji: { rank: 2, words: 'accident|crash|collision|wreck', emoji: '💥' },
    wallLabel: { rank: 5, words: 'accident|crash|collision|wreck', label: 'Accident reported' },
    overrides: ['accident'],
    warnings: { accident: named('accident') },
    tap: { rank: 2, aheadLabel: 'Accident Ahead', aliases: ['crash', 'collision', 'wreck'] },
    voice: { rank: 4, words: 'accident|crash|wreck|collision', type: 'accident', label: 'Accident ahead' },
    onePageVoice: {
      rank: 3,
      words: 'accident|crash|collision|wreck|fender bender|car hit|smashed|rolled over|flipped|hit and run|multi.?car|pile.?up',
      type: 'accident',
    },
    command: ['accident', 'crash', 'collision'],
    onlyAnswers: 'car hit|smashed',
    ofRoads: ALL,
    camera: { ...UNSEEN, labels: ['crash', 'accident'] },
  },
  construction: {
    names: [],
    label: 'Construction',
    emoji: '🚧',
    inWords: 'construction',
    danger: 2,
    lastsMin: 3 * DAY,
    badges: { construction: '🚧' },
    feedIcon: { rank: 1, words: 'construction', icon: '🚧' },
    wallEmoji: { rank: 1, words: 'construction|work zone|road work|cone', emoji: '🚧' },
    wallLabel: { rank: 1, words: 'construction|work zone|road work|cone', label: 'Construction' },
    overrides: [],
    warnings: {
      construction: [
        '{name}construction ahead. {confidencePhrase}',
        '{name}work zone reported ahead{side}. {confidencePhrase}',
        '{name}construction reported ahead{side}. {confidencePhrase}',
      ],
    },
    tap: { rank: 3, aheadLabel: 'Construction Ahead', aliases: ['roadwork', 'road work', 'workers', 'work zone'] },
    voice: { rank: 2, words: 'construction|work zone|road ?works?|crew|workers|cones|barrels', type: 'construction', label: 'Construction ahead' },
    onePageVoice: {
      rank: 2,
      words: 'construction|road ?works?|work zone|workers|crew|cones|barrels|doing work|digging|paving|repaving|excavat\\w*',
      type: 'construction',
    },
    command: ['construction', 'work'],
    onlyAnswers: 'crew|doing work|digging|work',
    ofRoads: ALL,
    camera: { ...UNSEEN, labels: ['construction'] },
  },
  traffic: {
    names: ['traffic_backup', 'traffic backup'],
    label: 'Traffic',
    emoji: '🚦',
    inWords: 'heavy traffic',
    danger: 2,
    lastsMin: 45,
    badges: { 'traffic backup': '🚦' },
    feedIcon: { rank: 3, words: 'traffic', icon: '🚦' },
    wallEmoji: { rank: 4, words: 'traffic|backup|jam|congestion', emoji: '🚦' },
    wallLabel: { rank: 6, words: 'traffic|backup|jam|congestion', label: 'Traffic buildup' },
    overrides: [],
    warnings: {},
    tap: { rank: 4, aheadLabel: 'Heavy Traffic Ahead', aliases: ['slowdown', 'backup', 'jam', 'congestion'] },
    voice: { rank: 15, words: 'traffic|backup|backed up|jam|standstill|slowdown', type: 'traffic_backup', label: 'Traffic backup' },
    onePageVoice: {
      rank: 9,
      words: 'traffic|backup|jam|slowdown|congestion|cars backed up|bumper to bumper|stop and go|gridlock|heavy traffic|slow',
      type: 'traffic',
    },
    command: [],
    onlyAnswers: 'slow',
    ofRoads: 'traffic jam|traffic backup|gridlock|standstill',
    camera: UNSEEN,
  },
  pothole: {
    names: [],
    label: 'Pothole',
    emoji: '🕳️',
    inWords: 'a pothole',
    danger: 1,
    lastsMin: 7 * DAY,
    badges: {},
    feedIcon: null,
    wallEmoji: { rank: 6, words: 'pothole|road damage', emoji: '🕳️' },
    wallLabel: { rank: 7, words: 'pothole|road damage', label: 'Road damage' },
    overrides: [],
    warnings: {
      pothole: [
        '{name}pothole reported in the road ahead. {confidencePhrase}',
        '{name}watch the road ahead — pothole report is {confidencePhraseShort}.',
        '{name}possible pothole ahead{side}. {confidencePhrase}',
      ],
    },
    tap: { rank: 5, aheadLabel: 'Pothole Ahead', aliases: ['hole', 'bump'] },
    voice: { rank: 5, words: 'pothole|sinkhole|hole in the road|road crater', type: 'pothole', label: 'Pothole ahead' },
    onePageVoice: { rank: 4, words: 'pothole|sinkhole|pot hole|hole in the road|big hole|road hole|crater|bump|rough road|bad road', type: 'pothole' },
    command: ['pothole', 'hole'],
    onlyAnswers: '',
    ofRoads: ALL,
    camera: { ...UNSEEN, labels: ['pothole'] },
  },
  object: {
    names: ['object_in_road', 'object in road', 'debris'],
    label: 'Object in Road',
    emoji: '⚠️',
    inWords: 'an object in the road',
    danger: 3,
    lastsMin: 2 * HOUR,
    badges: { 'object in road': '🪨' },
    feedIcon: { rank: 5, words: 'debris', icon: '🪨' },
    wallEmoji: { rank: 7, words: 'debris|object|obstruction', emoji: '⚠️' },
    wallLabel: { rank: 3, words: 'object|debris|obstruction|blocked', label: 'Object on road' },
    overrides: ['object in road'],
    warnings: { object: DEBRIS, debris: DEBRIS, 'object in road': named('object in road') },
    tap: { rank: 6, aheadLabel: 'Object in Road', aliases: ['debris', 'obstacle', 'something in road'] },
    voice: {
      rank: 6,
      words: 'object|debris|trash|ladder|tire|box|branch|tree|tree limb|something in the road',
      type: 'object_in_road',
      label: 'Object in road',
    },
    onePageVoice: {
      rank: 5,
      words: 'object|debris|trash|branch|tree|tree limb|ladder|tire|mattress|couch|furniture|something in the road|dead animal|animal in the road|deer|carcass|road kill|roadkill',
      type: 'object',
    },
    command: ['object', 'debris'],
    onlyAnswers: 'box',
    ofRoads: 'debris|road ?kill|something in the road|animal in the road',
    camera: { ...UNSEEN, labels: ['debris', 'object'] },
  },
  flooding: {
    names: ['flood'],
    label: 'Flooding',
    emoji: '🌊',
    inWords: 'flooding',
    danger: 3,
    lastsMin: 6 * HOUR,
    badges: {},
    feedIcon: { rank: 4, words: 'water|flood', icon: '💧' },
    wallEmoji: { rank: 8, words: 'flood', emoji: '🌦️' },
    wallLabel: { rank: 8, words: 'flood', label: 'Weather condition' },
    overrides: ['flooding'],
    warnings: { flooding: named('flooding'), flood: named('flooding') },
    tap: { rank: 7, aheadLabel: 'Flooding Ahead', aliases: ['flood', 'water on road', 'flooded'] },
    voice: { rank: 9, words: 'flood|flooding|water across|standing water|washed out', type: 'flooding', label: 'Flooding ahead' },
    onePageVoice: { rank: 8, words: 'flood|flooded|water over|standing water|wash out|washed out|puddle|deep water|road under water', type: 'flood' },
    command: ['flood', 'flooded', 'water'],
    onlyAnswers: '',
    ofRoads: 'flood|flooding|flooded|standing water|washed out|road under water',
    camera: { ...UNSEEN, labels: ['flood'] },
  },
  animal: {
    names: [],
    label: 'Animal',
    emoji: '🦌',
    inWords: 'an animal near the road',
    danger: 3,
    lastsMin: 10,
    badges: { animal: '🐾' },
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: ['animal'],
    warnings: { animal: named('animal') },
    tap: { rank: 8, aheadLabel: 'Animal on Road', aliases: ['deer', 'animal crossing'] },
    voice: { rank: 13, words: 'deer|animal|dog|cat|bear|moose|cow|horse', type: 'animal', label: 'Animal near road' },
    onePageVoice: null,
    command: [],
    onlyAnswers: '',
    ofRoads: '',
    camera: { labels: [], classes: ['dog', 'cat'], question: { type: 'animal', description: 'Animal detected on or near road', aboveMph: 0, isRare: true } },
  },
  fire: {
    names: ['fire_smoke'],
    label: 'Fire',
    emoji: '🔥',
    inWords: 'a fire',
    danger: 3,
    lastsMin: 3 * HOUR,
    badges: {},
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: [],
    warnings: { fire: named('fire'), fire_smoke: named('fire') },
    tap: { rank: 9, aheadLabel: 'Fire Ahead', aliases: ['smoke', 'flames'] },
    voice: { rank: 18, words: 'fire|smoke|burning', type: 'fire_smoke', label: 'Fire or smoke' },
    onePageVoice: null,
    command: [],
    onlyAnswers: '',
    ofRoads: ALL,
    camera: UNSEEN,
  },
  closure: {
    names: ['road_closed'],
    label: 'Road Closed',
    emoji: '⛔',
    inWords: 'a closed road',
    danger: 3,
    lastsMin: DAY,
    badges: {},
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: [],
    warnings: { closure: named('road closure'), road_closed: named('road closure') },
    tap: { rank: 10, aheadLabel: 'Road Closed Ahead', aliases: ['road closed', 'lane closed', 'blocked', 'closure'] },
    voice: { rank: 12, words: 'road closed|blocked road|closure|detour', type: 'road_closed', label: 'Road closed' },
    onePageVoice: null,
    command: [],
    onlyAnswers: '',
    ofRoads: ALL,
    camera: UNSEEN,
  },
  disabled: {
    names: ['stalled_vehicle'],
    label: 'Disabled Vehicle',
    emoji: '🚗',
    inWords: 'a disabled vehicle',
    danger: 2,
    lastsMin: 45,
    badges: {},
    feedIcon: null,
    wallEmoji: { rank: 5, words: 'disabled', emoji: '🚗' },
    wallLabel: { rank: 4, words: 'disabled|stalled', label: 'Car on shoulder' },
    overrides: [],
    warnings: { disabled: stopped('') },
    tap: { rank: 11, aheadLabel: 'Disabled Vehicle Ahead', aliases: ['broken down', 'stalled', 'disabled car'] },
    voice: { rank: 7, words: 'stalled|broken down|disabled vehicle|stuck car', type: 'stalled_vehicle', label: 'Stalled vehicle' },
    onePageVoice: {
      rank: 7,
      words: 'disabled|broken down|stalled|car pulled over|vehicle pulled over|on the shoulder|flat tire|out of gas|hazards on|blinkers on|stopped in the road',
      type: 'disabled',
    },
    command: [],
    onlyAnswers: 'out of gas|flat tire|hazards on|blinkers on|on the shoulder',
    ofRoads: ALL,
    camera: UNSEEN,
  },
  lane_closure: {
    names: ['lane_closed'],
    label: 'Lane closed',
    emoji: '⚠️',
    inWords: 'a closed lane',
    danger: 2,
    lastsMin: DAY,
    badges: {},
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: [],
    warnings: {},
    tap: null,
    voice: { rank: 3, words: 'lane closed|closed lane|right lane closed|left lane closed|lane closure', type: 'lane_closed', label: 'Lane closed' },
    onePageVoice: {
      rank: 6,
      words: 'lane closed|closed lane|blocked lane|lane closure|right lane|left lane|merge|narrowing|road narrows|shoulder closed',
      type: 'lane_closure',
    },
    command: ['lane closure', 'closed lane'],
    onlyAnswers: 'right lane|left lane|merge|narrowing',
    ofRoads: ALL,
    camera: UNSEEN,
  },
  vehicle_on_shoulder: {
    names: ['vehicle on shoulder'],
    label: 'Vehicle on shoulder',
    emoji: '⚠️',
    inWords: 'a vehicle on the shoulder',
    danger: 2,
    lastsMin: 45,
    badges: { 'vehicle on shoulder': '🚗' },
    feedIcon: null,
    wallEmoji: { rank: 5, words: 'vehicle|shoulder|truck|car', emoji: '🚗' },
    wallLabel: { rank: 4, words: 'shoulder|vehicle|truck|car', label: 'Car on shoulder' },
    overrides: [],
    warnings: { vehicle_on_shoulder: stopped('on the shoulder ') },
    tap: null,
    voice: {
      rank: 8,
      words: 'shoulder|car on the side|vehicle on the side|pulled over',
      type: 'vehicle_on_shoulder',
      label: 'Vehicle on shoulder',
    },
    onePageVoice: null,
    command: [],
    onlyAnswers: 'shoulder|pulled over',
    ofRoads: ALL,
    camera: UNSEEN,
  },
  weather: {
    names: [],
    label: 'Weather hazard',
    emoji: '⚠️',
    inWords: 'bad weather',
    danger: 2,
    lastsMin: 2 * HOUR,
    badges: {},
    feedIcon: null,
    wallEmoji: { rank: 8, words: 'weather|rain|snow|cloud', emoji: '🌦️' },
    wallLabel: { rank: 8, words: 'weather|rain|snow|cloud|storm', label: 'Weather condition' },
    overrides: [],
    warnings: {},
    tap: null,
    voice: { rank: 10, words: 'rain|raining|storm|hail|fog|weather|wind|snow', type: 'weather', label: 'Weather hazard' },
    onePageVoice: {
      rank: 10,
      words: 'ice|icy|black ice|snow|slick|slippery|fog|foggy|smoke|storm|hail|wind|blowing|low visibility',
      type: 'weather',
    },
    command: [],
    onlyAnswers: 'weather|blowing',
    ofRoads: '',
    camera: UNSEEN,
  },
  ice: {
    names: [],
    label: 'Ice',
    emoji: '⚠️',
    inWords: 'ice',
    danger: 3,
    lastsMin: 6 * HOUR,
    badges: {},
    feedIcon: null,
    wallEmoji: { rank: 8, words: 'ice', emoji: '🌦️' },
    wallLabel: { rank: 8, words: 'ice', label: 'Weather condition' },
    overrides: ['ice'],
    warnings: { ice: named('ice') },
    tap: null,
    voice: { rank: 11, words: 'ice|icy|black ice|slick', type: 'ice', label: 'Ice ahead' },
    onePageVoice: null,
    command: [],
    onlyAnswers: '',
    ofRoads: ALL,
    camera: UNSEEN,
  },
  pedestrian: {
    names: ['pedestrian_hazard'],
    label: 'Pedestrian hazard',
    emoji: '⚠️',
    inWords: 'a pedestrian near the road',
    danger: 3,
    lastsMin: 10,
    badges: { pedestrian: '🚶' },
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: ['pedestrian'],
    warnings: { pedestrian: named('pedestrian'), pedestrian_hazard: named('pedestrian') },
    tap: null,
    voice: {
      rank: 14,
      words: 'pedestrian|person walking|people walking|walker|runner',
      type: 'pedestrian_hazard',
      label: 'Pedestrian hazard',
    },
    onePageVoice: null,
    command: [],
    onlyAnswers: '',
    ofRoads: '',
    camera: { labels: [], classes: ['person'], question: { type: 'pedestrian', description: 'Pedestrian detected near roadway', aboveMph: 10, isRare: false } },
  },
  railroad_crossing_issue: {
    names: [],
    label: 'Railroad issue',
    emoji: '⚠️',
    inWords: 'a problem at a railroad crossing',
    danger: 2,
    lastsMin: 2 * HOUR,
    badges: {},
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: [],
    warnings: {},
    tap: null,
    voice: {
      rank: 16,
      words: 'railroad|train crossing|rail crossing|tracks blocked',
      type: 'railroad_crossing_issue',
      label: 'Railroad issue',
    },
    onePageVoice: null,
    command: [],
    onlyAnswers: 'railroad|train crossing|rail crossing',
    ofRoads: ALL,
    camera: UNSEEN,
  },
  low_visibility: {
    names: [],
    label: 'Low visibility',
    emoji: '⚠️',
    inWords: 'low visibility',
    danger: 2,
    lastsMin: 2 * HOUR,
    badges: {},
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: [],
    warnings: {},
    tap: null,
    voice: { rank: 17, words: "low visibility|can't see|foggy|smoke|whiteout", type: 'low_visibility', label: 'Low visibility' },
    onePageVoice: null,
    command: [],
    onlyAnswers: "can't see",
    ofRoads: 'low visibility|whiteout',
    camera: UNSEEN,
  },
  emergency_vehicle: {
    names: [],
    label: 'Emergency vehicle',
    emoji: '⚠️',
    inWords: 'an emergency vehicle',
    danger: 2,
    lastsMin: 15,
    badges: {},
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: [],
    warnings: {},
    tap: null,
    voice: { rank: 19, words: 'ambulance|fire truck|emergency vehicle|ems', type: 'emergency_vehicle', label: 'Emergency vehicle' },
    onePageVoice: null,
    command: [],
    onlyAnswers: '',
    ofRoads: 'fire truck',
    camera: UNSEEN,
  },
  /** Also whatever a report calls something that isn't in this table. */
  hazard: {
    names: ['general_hazard', 'road hazard', 'korvel_eye_observation'],
    label: 'Hazard',
    emoji: '⚠️',
    inWords: 'a hazard',
    danger: 1,
    lastsMin: 6 * HOUR,
    badges: {},
    feedIcon: null,
    wallEmoji: null,
    wallLabel: null,
    overrides: ['road hazard'],
    warnings: { 'road hazard': named('road hazard') },
    tap: null,
    voice: null,
    onePageVoice: { rank: 11, words: 'hazard|danger|dangerous|unsafe|watch out|be careful|caution|careful|warning', type: 'hazard' },
    command: ['hazard'],
    onlyAnswers: 'dangerous|unsafe|watch out|be careful|caution|careful|warning',
    ofRoads: ALL,
    camera: UNSEEN,
  },
};

/**
 * A new row extends this type, and with it what each view below demands. A key is more than a
 * label for the compiler: kindOf also accepts it as a name in reports. Whoever renames one should
 * add the old key to the row's names, or reports that still carry it become general hazards, with
 * that kind's label, danger and six hours.
 */
export type HazardKey = keyof typeof KINDS;

/* One by one, since the compiler names no more than five missing columns at a time. */
export const KNOWN: Readonly<Record<HazardKey, Known>> = KINDS;
/**
 * The same object as KNOWN under another type, not a copy. The type shows a reader its own columns
 * only, so one that needs a label as well as a badge has to take the label from KNOWN.
 */
export const SHOWN: Readonly<Record<HazardKey, Shown>> = KINDS;
/**
 * kinds.ts gathers the overrides from here into one set when it is loaded, so an override added
 * while the program runs would have no effect on isUrgentName. How grave a hazard is doesn't stand
 * here: hazardWarnings takes danger from KNOWN.
 */
export const WARNED: Readonly<Record<HazardKey, Warned>> = KINDS;
/**
 * HAZARD_REGISTRY and CAMERA_QUESTIONS are built from this once, on loading, while namesOf reads
 * it at each call. The registry joins both views: the tap column gives the order, the aheadLabel
 * and the aliases, KNOWN the label and the emoji. Kinds whose tap is null, such as ice, get no
 * button but can still be reported by voice.
 */
export const REPORTED: Readonly<Record<HazardKey, Reported>> = KINDS;
