/*
 * Sends old page addresses to the routes that replaced them, and prepares channel addresses for
 * the backend. Most handlers here end the request with a redirect. aliasChannel instead leaves the
 * new path in res.locals.backendPath and calls next, so a handler that reads it has to follow.
 */
import type { Request, RequestHandler } from 'express';
import { withoutSecrets } from './log.ts';

/** The platform's old page files and the clean routes that took their place. */
export const CLEAN_ROUTES = {
  feed: '/feed',
  'profile-preview-v2': '/profile',
  'profile-edit': '/profile/edit',
  channel: '/channel',
  'vault.build': '/vault',
  vault: '/vault',
  wallet: '/wallet',
  messages: '/messages',
  'message-center': '/message-center',
  radar: '/radar',
  'post-new': '/post/new',
  'post-edit': '/post/edit',
  'ama-ask': '/ama',
  login: '/login',
  signup: '/signup',
  settings: '/settings',
  notifications: '/notifications',
  console: '/console',
  dashboard: '/dashboard',
  'phone-line': '/phone-line',
  'mode-select': '/mode-select',
  discover: '/discover',
} as const;

/**
 * Turned into whole paths once, at load: "profile-edit" becomes "/profile-edit.html", which leads
 * to "/profile/edit".
 */
const cleanRouteOf = new Map(Object.entries(CLEAN_ROUTES).map(([page, route]) => [`/${page}.html`, route]));

export function redirectTo(path: string): RequestHandler {
  return (_req, res) => res.redirect(path);
}

export function redirectWithQuery(path: string): RequestHandler {
  return (req, res) => res.redirect(path + queryOf(req));
}

function queryOf(req: Request): string {
  // Cut from the address as it was sent, so order, repeats and escapes survive: "/feed.html?t=5"
  // gives "?t=5", and an address without a question mark gives nothing.
  const start = req.originalUrl.indexOf('?');
  return start < 0 ? '' : req.originalUrl.slice(start);
}

/** Knows every old page, but only exactly as it was written. */
export const oldPageToCleanRoute: RequestHandler = (req, res, next) => {
  const route = cleanRouteOf.get(req.path);
  if (route) res.redirect(route + queryOf(req));
  else next();
};

/**
 * The id is the first unnamed capture of the route's pattern and enters the query unescaped, so
 * the pattern has to limit its characters. The time makes each address new, and a cached page
 * doesn't match it.
 */
export const toProfilePreview: RequestHandler = (req, res) =>
  res.redirect(`/profile-preview-v2.html?userId=${req.params[0]}&mode=social&t=${Date.now()}`);

export const toOwnerProfile: RequestHandler = (req, res) =>
  res.redirect(`/profile-owner-v3.html?userId=${req.params[0]}&mode=social&self=1&t=${Date.now()}`);

/** The backend shows a channel at another path than the one that is shared. */
export const aliasChannel: RequestHandler = (req, res, next) => {
  // The query comes along: "/channel/1?tab=posts" becomes "/profiles/channel/1?tab=posts".
  res.locals.backendPath = `/profiles${req.originalUrl}`;
  // Cleaned for the log alone; the path for the backend stays whole.
  const [incoming, rewritten] = [req.originalUrl, res.locals.backendPath].map(withoutSecrets);
  console.log(`[gateway][channel-alias] incoming=${incoming} rewritten=${rewritten}`);
  next();
};
