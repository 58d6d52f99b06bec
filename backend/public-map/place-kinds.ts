import { own } from '../../lib/own.ts';

/** How far one looks for them, step by step, until enough are found. */
export const LAYERS = {
  food: { reaches: [3000, 8000], enough: 5 },
  stops: { reaches: [8000], enough: 1 },
  errands: { reaches: [8000], enough: 1 },
  parking: { reaches: [1500, 8000], enough: 1 },
  shops: { reaches: [3000, 8000], enough: 5 },
};
export type Layer = keyof typeof LAYERS;

/** A kind of place that drivers look for, whatever its name is. */
export interface PlaceKind {
  kind: string;
  /** Its tags on the map. */
  key: string;
  values: string[];
  /** Words that mean it. */
  words: string;
  /** What one without a name is called; others without one are left out. */
  label?: string;
  /** Those of one layer are asked for together. */
  layer: Layer;
}

export const PLACE_KINDS: PlaceKind[] = [
  {
    kind: 'food', layer: 'food', key: 'amenity', values: ['restaurant', 'fast_food', 'cafe', 'pub', 'ice_cream'],
    words: 'food foods eat eats eating hungry restaurant restaurants dinner lunch breakfast snack diner takeaway',
  },
  { kind: 'fuel', layer: 'stops', key: 'amenity', values: ['fuel'], label: 'Gas station', words: 'gas fuel gasoline petrol diesel station stations rest stop' },
  { kind: 'hotels', layer: 'stops', key: 'tourism', values: ['hotel', 'motel', 'guest_house', 'hostel'], words: 'hotel hotels motel motels inn lodging sleep' },
  { kind: 'hospital', layer: 'stops', key: 'amenity', values: ['hospital', 'clinic', 'doctors'], words: 'hospital hospitals clinic clinics doctor doctors emergency urgent care room' },
  { kind: 'grocery', layer: 'stops', key: 'shop', values: ['supermarket', 'convenience', 'greengrocer'], words: 'grocery groceries supermarket supermarkets market food store' },
  { kind: 'parks', layer: 'stops', key: 'leisure', values: ['park', 'playground', 'nature_reserve', 'garden'], words: 'park parks playground playgrounds nature garden' },
  { kind: 'pharmacy', layer: 'errands', key: 'amenity', values: ['pharmacy'], label: 'Pharmacy', words: 'pharmacy pharmacies drugstore medicine' },
  { kind: 'bank', layer: 'errands', key: 'amenity', values: ['bank', 'atm'], label: 'ATM', words: 'bank banks atm atms cash money' },
  { kind: 'parking', layer: 'parking', key: 'amenity', values: ['parking'], label: 'Parking', words: 'parking park car carpark garage lot' },
  { kind: 'charging_station', layer: 'errands', key: 'amenity', values: ['charging_station'], label: 'Charging station', words: 'charging charger chargers charge ev electric station' },
  { kind: 'toilets', layer: 'errands', key: 'amenity', values: ['toilets'], label: 'Restroom', words: 'restroom restrooms toilet toilets bathroom bathrooms wc' },
  { kind: 'police', layer: 'errands', key: 'amenity', values: ['police'], label: 'Police', words: 'police station' },
  { kind: 'post_office', layer: 'errands', key: 'amenity', values: ['post_office'], label: 'Post office', words: 'post' },
  { kind: 'car_wash', layer: 'errands', key: 'amenity', values: ['car_wash'], label: 'Car wash', words: 'car wash carwash' },
  { kind: 'place_of_worship', layer: 'errands', key: 'amenity', values: ['place_of_worship'], label: 'Place of worship', words: 'church churches mosque synagogue temple worship' },
  { kind: 'train_station', layer: 'errands', key: 'railway', values: ['station', 'halt'], words: 'train trains railway station stop' },
  { kind: 'school', layer: 'errands', key: 'amenity', values: ['school', 'kindergarten', 'university'], words: 'school schools university' },
  { kind: 'car_repair', layer: 'errands', key: 'shop', values: ['car_repair', 'tyres'], words: 'car repair mechanic mechanics tire tires workshop garage' },
  { kind: 'shop', layer: 'shops', key: 'shop', values: ['bakery', 'department_store', 'mall', 'doityourself', 'clothes', 'chemist', 'kiosk'], words: 'shop shops shopping mall store' },
];

/** What is a kind of its own to those who type it, and one of many on the map. */
export const SORTS: Record<string, { kind: string; fits: RegExp }> = {
  coffee: { kind: 'food', fits: /\bcafe\b|coffee/i },
  cafe: { kind: 'food', fits: /\bcafe\b|café/i },
  pizza: { kind: 'food', fits: /pizza|pizzeria/i },
  burger: { kind: 'food', fits: /burger/i },
  taco: { kind: 'food', fits: /taco|mexican/i },
  sushi: { kind: 'food', fits: /sushi|japanese/i },
  kebab: { kind: 'food', fits: /kebab|kebap|döner|turkish/i },
  bakery: { kind: 'shop', fits: /bakery|bäcker|boulanger/i },
};

/** Words that add nothing: "a coffee shop near me". */
const IDLE = new Set('the a an any some in at of near nearest closest next nearby around here me my to for find shop place places office good best cheap cheapest open now'.split(' '));

export interface Meaning {
  kind: PlaceKind;
  /** Of the kind, only those whose name or cuisine fits. */
  fits?: Pick<RegExp, 'test'>;
}

const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}+/gu) ?? [];
const singular = (word: string) => word.replace(/ies$/, 'y').replace(/s$/, '');

const isWordFor = ({ words }: PlaceKind, word: string) => [word, singular(word)].some((one) => words.split(' ').includes(one));

/** The kind of place that words mean, if they mean nothing but one; null for names. */
export function kindMeant(text: string): Meaning | null {
  const typed = wordsOf(text);
  // "shop" alone is a kind, too.
  const words = typed.some((word) => !IDLE.has(word)) ? typed.filter((word) => !IDLE.has(word)) : typed;
  if (!words.length || /\d/.test(text)) return null;
  const sort = words.length === 1 ? own(SORTS, singular(words[0]!)) : undefined;
  if (sort) return { kind: PLACE_KINDS.find(({ kind }) => kind === sort.kind)!, fits: sort.fits };
  const kind = PLACE_KINDS.find((one) => words.every((word) => isWordFor(one, word)));
  return kind ? { kind } : null;
}

/** Whether a text has one word behind the other. A pattern would try every way to find them. */
const inOrder = (words: string[]): Pick<RegExp, 'test'> => ({
  test(text) {
    const all = text.toLowerCase();
    let from = 0;
    return words.every((word) => {
      const at = all.indexOf(word, from);
      from = at + word.length;
      return at >= 0;
    });
  },
});

/** "Italian restaurant" means one whose name or cuisine has the other words; null where there is no kind among them. */
export function kindDescribed(text: string): Meaning | null {
  const words = wordsOf(text).filter((word) => !IDLE.has(word));
  const kind = PLACE_KINDS.find((one) => words.some((word) => isWordFor(one, word)));
  const more = words.filter((word) => !kind || !isWordFor(kind, word));
  return kind && more.length ? { kind, fits: inOrder(more) } : null;
}

export const kindNamed = (name: string): PlaceKind | undefined => PLACE_KINDS.find(({ kind }) => kind === name);
export const kindOfTags = (key: string, value: string): PlaceKind | undefined => PLACE_KINDS.find((one) => one.key === key && one.values.includes(value));
