import { chance, pick } from '../chance.ts';
import { type Cell, HIGHWAY_EVERY, modulo } from './plan.ts';

const WORDS = `Acorn Alder Amber Anchor Apple Arbor Ash Aspen Aster Autumn Badger Barley Beacon Beech Birch Blossom
Bramble Briar Brook Cedar Cherry Chestnut Clover Cobble Copper Coral Cottage Crane Crescent Cypress Daisy Dogwood Dove
Elder Elm Ember Falcon Fern Finch Flint Forge Foxglove Garnet Ginger Granite Harvest Hawthorn Hazel Heather Heron
Hickory Holly Hollow Iris Ivy Jasmine Juniper Kestrel Lantern Larch Lark Laurel Lavender Lilac Linden Locust Lupine
Magnolia Maple Marigold Meadow Mercer Mill Mint Mulberry Myrtle Nettle Oak Olive Orchard Osprey Otter Palmer Pear
Pebble Pepper Pine Plum Poplar Primrose Quail Quarry Quince Raven Redwood Reed River Robin Rose Rowan Saddle Saffron
Sage Shepherd Silver Sorrel Sparrow Spruce Starling Stone Summit Swallow Swan Sycamore Tamarack Tanner Thistle Thyme
Timber Tulip Valley Velvet Verbena Violet Walnut Weaver Willow Winter Wren Yarrow`.split(/\s+/);

const MAIN_WORDS = `Bridge Canal Capitol Center Central Chapel Church College Commerce Concord Depot Dover Exchange Fairfax
Federal Ferry Foundry Franklin Front Garden Granary Grand Harbor High Hudson Jefferson King Lake Lexington Liberty Lincoln
Madison Manor Market Merchant Monroe Monument Museum North Park Pleasant Post Prospect Queen Railroad School Shore Spring
State Station Temple Tower Union University Vernon Victory Warren Washington Water Webster`.split(/\s+/);

const TOWN_STARTS = `Ash Bell Birch Black Bright Clear Cold East Elm Fair Glen Gold Green Hart High Hope King Lake Long
Marl Mill New North Oak Red Rock Rose Silver South Spring Stan Stone Sun Wake West White Wind Wood`.split(/\s+/);
const TOWN_ENDS = `borough bridge brook bury dale field ford grove ham haven hurst land mere mont port ridge shire stead ton
vale view ville water wick worth`.split(/\s+/);

/** The two ways a street can run. Each has its own kinds of names, which helps people find their way. */
export type Axis = 'northSouth' | 'eastWest';

const SMALL_KINDS = { northSouth: ['Avenue', 'Road', 'Lane', 'Drive'], eastWest: ['Street', 'Way', 'Court', 'Terrace'] };
const MAIN_KINDS = { northSouth: ['Avenue', 'Boulevard', 'Road'], eastWest: ['Street', 'Street', 'Road'] };

export const STREET_KINDS = [SMALL_KINDS, MAIN_KINDS].flatMap(({ northSouth, eastWest }) => [...northSouth, ...eastWest]);

/** Streets keep their name over this many cells. */
const STRETCH = 4;

/** Where along its line a road's present name began. House numbers count from there. */
export function stretchStart(along: number, line: number): number {
  const shift = Math.floor(chance('stretch', line) * STRETCH);
  return Math.floor((along + shift) / STRETCH) * STRETCH - shift;
}

/** The name of the small street `index` between two main roads; neighbours never share one. */
export function streetName(axis: Axis, line: number, index: number, start: number): string {
  const first = Math.floor(chance(`${axis} names`, line, start) * WORDS.length);
  const word = WORDS[(first + index * 11) % WORDS.length]!;
  return `${word} ${pick(SMALL_KINDS[axis], `${axis} kind`, line, start, index)}`;
}

/** Neighbouring main roads take neighbouring parts of the list, so that a name comes back only far away. */
export function mainRoadName(axis: Axis, line: number, start: number, scenic: boolean): string {
  const isTownMiddle = axis === 'eastWest' && modulo(line, HIGHWAY_EVERY) === HIGHWAY_EVERY / 2;
  if (isTownMiddle && chance('main street', line, start) < 0.7) return 'Main Street';
  const word = MAIN_WORDS[(Math.abs(line) * 23 + Math.floor(chance(`${axis} main`, line, start) * 23)) % MAIN_WORDS.length]!;
  return `${word} ${scenic ? 'Parkway' : pick(MAIN_KINDS[axis], `${axis} main kind`, line, start)}`;
}

export function highwayName(axis: Axis, line: number): string {
  return `${pick(WORDS, `${axis} highway`, line)} ${axis === 'northSouth' ? 'Expressway' : 'Freeway'}`;
}

export function circleName({ column, row }: Cell): string {
  return `${pick(WORDS, 'circle', column, row)} Circle`;
}

export function parkName({ column, row }: Cell): string {
  return `${pick(WORDS, 'park', column, row)} ${pick(['Park', 'Park', 'Gardens', 'Common', 'Green'], 'park kind', column, row)}`;
}

/** The cells between four highways are one town. */
export function townName({ column, row, span }: Cell): string {
  const town = [Math.floor(column / span / HIGHWAY_EVERY), Math.floor(row / HIGHWAY_EVERY)];
  return pick(TOWN_STARTS, 'town', ...town) + pick(TOWN_ENDS, 'town end', ...town);
}

export function isTownName(word: string): boolean {
  const name = word.toLowerCase();
  return TOWN_STARTS.some((start) => name.startsWith(start.toLowerCase()) && TOWN_ENDS.includes(name.slice(start.length)));
}

/** A name for a business; `*` in a pattern stands for a word of its own. */
export function businessName(pattern: string, ...keys: number[]): string {
  return pattern.replace('*', () => pick(WORDS, 'business', ...keys));
}
