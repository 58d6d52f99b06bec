import { Router } from 'express';
import { boundedBodies, jsonBody } from '../gateway/request-bodies.ts';
import { LARGEST_REPORT_BODY } from '../lib/upload-size.ts';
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
  '/driver-profile': 'photo',
  '/driver-profile/avatar': 'photo',
  '/garage': 'photo',
  '/contacts/sync': 'contacts',
};

const SIZES = { usual: '1mb', contacts: '3mb', photo: '8mb', video: `${LARGEST_REPORT_BODY}b` };

/** What half-sent requests and unread answers hold together: a few videos. */
const MOST_HELD_BYTES = 256_000_000;

/** Reads the JSON of every request, as large as its path allows. */
export function requestBodies(): Router {
  const readers = Object.entries(SIZES).map(([size, limit]) => [size, Router().use(jsonBody(limit))] as const);
  return Router().use(boundedBodies(MOST_HELD_BYTES, networkOf), (request, response, next) => {
    const size = LARGE_PATHS[request.path.replace(/^\/api\/korvel-tambo/, '')] ?? 'usual';
    readers.find(([name]) => name === size)![1](request, response, next);
  });
}
