import { METRES_PER_MILE } from '../../lib/units.ts';
import { type Fields, readText } from '../input.ts';

export interface Person {
  /** 24 hexadecimal digits, as every account of the platform has. */
  id: string;
  username: string;
  displayName: string;
  bio: string;
  avatarUrl: string;
  coverUrl: string;
  /** From whoever looks for people nearby. */
  distanceMeters: number;
  /** How long the platform sends them away each time they sign in, to see what that is like. */
  suspendedMs?: number;
}

/** Nobody has an account here, so these sign in, post and answer. Their names say that they are invented. */
export const PEOPLE: Person[] = [
  person(1, 'nora.vale', 'Nora Vale', 'Lanterns, late walks and the harbor after rain.', 'pictures/harbor.webp', 0.8),
  person(2, 'otis.fern', 'Otis Fern', 'Builds small things for small shops.', 'pictures/studio.webp', 2.3),
  person(3, 'lia.moreau', 'Lia Moreau', 'Family table for twelve, every Sunday.', 'pictures/market.webp', 5.7),
  person(4, 'sam.okoro', 'Sam Okoro', 'Drummer. Asks more than he answers.', 'clips/ember.mp4', 12.1),
  person(5, 'ines.hart', 'Ines Hart', 'Plans routes for people who hate plans.', 'pictures/hills.webp', 18.4),
  { ...person(6, 'rex.storm', 'Rex Storm', 'Suspended for a minute whenever he signs in.', 'pictures/rooftop.webp', 31), suspendedMs: 60_000 },
];

function person(number: number, username: string, name: string, bio: string, cover: string, miles: number): Person {
  return {
    id: `65a1c0de${String(number).padStart(16, '0')}`,
    username,
    displayName: `${name} (invented)`,
    bio,
    avatarUrl: `/uploads/people/${number}.webp`,
    coverUrl: `/uploads/${cover}`,
    distanceMeters: Math.round(miles * METRES_PER_MILE),
  };
}

export function personOf(id: unknown): Person | undefined {
  const text = readText(id);
  return PEOPLE.find((one) => one.id === text);
}

/** What everybody may know of a person. */
export const faceOf = ({ id, username, displayName, bio, avatarUrl }: Person): Fields => ({ userId: id, username, displayName, bio, avatarUrl });
