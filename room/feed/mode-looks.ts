import { own } from '../../lib/own.ts';

const FRIENDS = { friends: 'friends', friends_family: 'friends' };

/** How modes look: each place knows its own ones, and has a look for all others. */
const LOOKS = {
  picture: { others: 'social', known: { ...FRIENDS, work: 'work', business: 'business' } },
  sheet: { others: 'social', known: { ...FRIENDS, work: 'work', business: 'business' } },
  tile: { others: 'social', known: { ...FRIENDS, family: 'friends', work: 'work', business: 'work', all: 'all' } },
  section: { others: 'all', known: { ...FRIENDS, work: 'work', social: 'social' } },
};

export function modeLook(place: keyof typeof LOOKS, mode: string): string {
  const { others, known } = LOOKS[place];
  return own(known, mode.trim().toLowerCase()) ?? others;
}
