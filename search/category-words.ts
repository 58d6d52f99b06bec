import { own } from '../lib/own.ts';

/**
 * The six kinds of place that are searched around the driver.
 * A query that is one of the `aliases` asks for the category; the first one that has the alias wins.
 */
export const CATEGORIES = {
  food: {
    query: 'restaurants',
    label: 'restaurants',
    aliases:
      'food,foods,eat,eats,eating,hungry,restaurant,restaurants,dinner,lunch,breakfast,cafe,cafes,coffee,pizza,burger,tacos,sandwich',
    keywords:
      'restaurant,fast_food,fastfood,cafe,bar,pub,food,pizza,burger,grill,diner,deli,bakery,kitchen,eat,bbq,taco,sushi,chinese,mexican,thai,italian,wings,chicken,sandwich',
  },
  fuel: {
    query: 'gas stations',
    label: 'gas stations',
    aliases: 'fuel,gas,gas station,gas stations,gasoline,petrol,diesel,station',
    keywords: 'fuel,gas,gasoline,petrol,shell,mobil,sunoco,bp,exxon,chevron,marathon,citgo,76,circle k,wawa,speedway',
  },
  hotels: {
    query: 'hotels',
    label: 'hotels',
    aliases: 'hotel,hotels,motel,motels,stay,lodging,inn,suite,suites',
    keywords:
      'hotel,motel,inn,lodge,suites,lodging,hostel,guest house,guesthouse,marriott,hilton,hyatt,holiday inn,hampton,courtyard,comfort,best western,fairfield,doubletree',
  },
  hospital: {
    query: 'hospitals',
    label: 'hospitals or clinics',
    aliases: 'hospital,hospitals,clinic,clinics,urgent care,urgentcare,er,emergency room,emergency',
    // "er " finds the abbreviation as the end of a word.
    keywords:
      'hospital,clinic,urgent care,urgentcare,emergency,medical center,medicalcenter,health system,healthcare,doctors,physician,er ,trauma,surgical',
  },
  grocery: {
    query: 'grocery stores',
    label: 'grocery stores',
    aliases: 'grocery,groceries,grocery store,grocery stores,supermarket,supermarkets,market,food store,walmart,market basket',
    keywords:
      "grocery,supermarket,market,food lion,kroger,publix,aldi,lidl,whole foods,trader joe,costco,sam's,walmart,target,food mart,fresh market,harris teeter,wegmans,meijer,safeway,albertsons",
  },
  parks: {
    query: 'parks',
    label: 'parks',
    aliases: 'park,parks,playground,playgrounds,trail,trails,nature,recreation',
    keywords: 'park,trail,playground,garden,recreation,nature,greenway,preserve,forest,lake,pond,wildlife,botanical,memorial park',
  },
} as const;

export type Category = keyof typeof CATEGORIES;

/** How far around the driver they are looked for, in metres. */
export const CATEGORY_RADIUS_M = '8000';

/** Other names under which tiles and services know the categories. */
const OTHER_NAMES: Record<string, Category> = {
  hospitals: 'hospital',
  hotel: 'hotels',
  gas: 'fuel',
  restaurant: 'food',
  restaurants: 'food',
};

/** The category that a name stands for, or null for filter modes and any other text. */
export function categoryNamed(name: string): Category | null {
  const plain = name.toLowerCase();
  return own(OTHER_NAMES, plain) ?? (Object.hasOwn(CATEGORIES, plain) ? (plain as Category) : null);
}
