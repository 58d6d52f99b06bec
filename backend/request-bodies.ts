import type { RequestHandler } from 'express';
import { boundedBodies, takeJson } from '../gateway/request-bodies.ts';
import { LARGEST_REPORT_BODY } from '../lib/media/upload-size.ts';
import { own } from '../lib/own.ts';
import { networkOf } from './room.ts';

/**
 * Photos and videos travel inside the JSON of some requests, a third larger than they are, and address books are long.
 * These paths, below `/api/korvel-tambo`, take more than the megabyte that all others do.
 */
const LARGE_PATHS: Record<string, keyof typeof SIZES> = {
  '/captures': 'video',
  '/ride-posts': 'video',
  '/community-hazards': 'video',
  '/korvel-eye/hazards/community': 'video',
  '/driver-profile': 'profile',
  '/driver-profile/avatar': 'profile',
  '/garage': 'garage',
  '/contacts/sync': 'contacts',
};

const SIZES = { usual: '1mb', profile: '2mb', contacts: '3mb', garage: '8mb', video: `${LARGEST_REPORT_BODY}b` };

/** What half-sent requests and unread answers hold together: a few videos. */
const MOST_HELD_BYTES = 256_000_000;

/** Takes in the JSON of every request, as large as its path allows. */
export function requestBodies(): RequestHandler[] {
  const readers = Object.fromEntries(Object.entries(SIZES).map(([size, limit]) => [size, takeJson(limit)]));
  const take: RequestHandler = (request, response, next) =>
    readers[own(LARGE_PATHS, request.path.replace(/^\/api\/korvel-tambo/, '')) ?? 'usual']!(request, response, next);
  return [boundedBodies(MOST_HELD_BYTES, networkOf), take];
}
