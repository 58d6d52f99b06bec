import type { RequestHandler } from 'express';
import { boundedBodies, jsonBody } from '../gateway/request-bodies.ts';

/**
 * Photos and videos travel inside the JSON of some requests, a third larger than they are. These paths, below
 * `/api/korvel-tambo`, take more than the megabyte that all others do.
 */
const MEDIA_PATHS: Record<string, keyof typeof SIZES> = {
  '/captures': 'video',
  '/ride-posts': 'video',
  '/community-hazards': 'video',
  '/driver-profile': 'photo',
  '/driver-profile/avatar': 'photo',
};

const SIZES = { video: jsonBody('64mb'), photo: jsonBody('8mb') };
const usual = jsonBody('1mb');

/** What half-sent requests hold together: a few videos. */
const MOST_HELD_BYTES = 256_000_000;

/** Reads the JSON of every request, as large as its path allows. */
export function requestBodies(): RequestHandler[] {
  const bySize: RequestHandler = (request, response, next) => {
    const size = MEDIA_PATHS[request.path.replace(/^\/api\/korvel-tambo/, '')];
    return (size ? SIZES[size] : usual)(request, response, next);
  };
  return [boundedBodies(MOST_HELD_BYTES), bySize];
}
