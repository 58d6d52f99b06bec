import { CATEGORIES, type Category, categoryNamed } from './category-words.ts';
import { type Place, placeWords, toPlaces } from './place.ts';

export type Filter = 'all' | 'addresses' | 'places' | 'business';

const BUSINESS_WORDS = /shop|amenity|tourism|office|leisure|restaurant|cafe|fuel|store|mall|bank/i;

/** What the filter chips keep of a typed search. */
export function isInFilter(place: Place, filter: string): boolean {
  switch (filter) {
    case 'addresses':
      return place.class.includes('place') || /road|house|address|street|building/i.test(place.type || place.name);
    case 'places':
      return !/house_number/i.test(place.type);
    case 'business':
      return BUSINESS_WORDS.test(`${place.class} ${place.type} ${place.name}`);
    default:
      return true;
  }
}

/** The places of a category: those that say so themselves, and those whose words do. */
export function placesOfCategory(items: unknown, category: Category): Place[] {
  const keywords = CATEGORIES[category].keywords.split(',');
  return toPlaces(items, category).filter((place) => {
    if (categoryNamed(place.kind) === category) return true;
    const words = placeWords(place);
    return keywords.some((keyword) => words.includes(keyword));
  });
}

/** Who asks for coffee means cafes among all that is food. Null for a name of the whole category. */
export function isMeantBy(typed: string, category: Category): ((place: Place) => boolean) | null {
  const word = typed.trim().toLowerCase().replace(/s$/, '');
  if (!word || categoryNamed(typed.trim()) === category || categoryNamed(word) === category) return null;
  return (place) => placeWords(place).includes(word);
}

/** What is meant comes before what else the category has. */
export function typedFirst(places: Place[], typed: string, category: Category): Place[] {
  const isMeant = isMeantBy(typed, category);
  return isMeant ? [...places.filter(isMeant), ...places.filter((place) => !isMeant(place))] : places;
}
