import { homeRegion } from './home-region.ts';

/** Words by which a picked place is filed. Tried in this order, so a restaurant on a Market Street counts as grocery. */
export const CATEGORY_RULES: Array<[category: string, words: string[]]> = [
  ['fuel', ['gas', 'fuel', 'shell', 'gulf', 'mobil', 'exxon', 'bp', 'sunoco', 'irving', 'citgo', 'speedway', 'circle k']],
  [
    'hospital',
    ['hospital', 'emergency', 'urgent', 'clinic', 'medical', 'health', 'doctor', 'physician', 'medicine', 'care'],
  ],
  [
    'grocery',
    [
      ...['grocery', 'supermarket', 'market basket', 'hannaford', 'shaw', 'shaws', 'walmart', 'target', 'market'],
      ...['food store', 'aldi', 'trader joe', 'whole foods'],
    ],
  ],
  ['hotels', ['hotel', 'motel', 'inn', 'suites', 'lodging', 'hampton', 'marriott', 'hilton', 'hyatt']],
  ['parks', ['park', 'trail', 'playground', 'garden', 'preserve', 'forest', 'recreation']],
  [
    'food',
    [
      ...['restaurant', 'food', 'pizza', 'burger', 'cafe', 'coffee', 'diner', 'sandwich', 'taco', 'sushi', 'grill'],
      ...['kitchen', 'bakery'],
    ],
  ],
];

/** Chains known by a part of their name, longer names first. */
export const KNOWN_BRANDS = [
  ...['market basket', 'walmart supercenter', 'walmart', 'hannaford', 'shaws', 'shaw s', 'target', 'aldi'],
  ...['whole foods', 'trader joe', ...homeRegion.brands, 'dunkin', 'starbucks', 'mcdonalds', 'subway', 'wendys'],
  ...['burger king', 'shell', 'gulf', 'mobil', 'irving', 'bp', 'sunoco', 'hampton inn', 'holiday inn', 'marriott'],
  'hilton',
];
