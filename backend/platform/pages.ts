import { fileURLToPath } from 'node:url';
import express, { type Express, type Request, type RequestHandler } from 'express';
import { PEOPLE } from './people.ts';

/** Each page's file among the built ones. Pages that the app doesn't bring are stood in for by one. */
const PAGES: Record<string, string> = {
  '/login': 'room/login.html',
  '/feed': 'feed.html',
  '/vault': 'room/vault.html',
  '/channel': 'room/channel.html',
  ...Object.fromEntries(
    [
      '/profile',
      '/message-center',
      '/notifications',
      '/radar',
      '/wallet',
      '/post/edit',
      '/phone-line',
      '/korvel-clips',
      '/mirzo-knock',
    ].map((path) => [path, 'room/stand-in.html']),
  ),
};

const wantsPage = ({ headers }: Request) => /text\/html/.test(headers.accept ?? '');

/** Whoever asks for a page gets one; everybody else is answered in JSON by the steps after these. */
export function platformPages(app: Express, pagesDir: string | undefined): void {
  const page =
    (file: string): RequestHandler =>
    (request, response, next) => {
      // Whoever goes back to the page mustn't be shown what it once asked for.
      response.vary('Accept');
      if (pagesDir && wantsPage(request)) response.sendFile(file, { root: pagesDir });
      else next();
    };
  for (const [path, file] of Object.entries(PAGES)) app.get(path, page(file));
  app.get('/media/player/:kind/:id', page('room/player.html'));
  app.get('/posts', (request, response, next) => (wantsPage(request) ? response.redirect('/feed') : next()));
  app.get('/profiles/channel/:id', (request, response, next) => {
    if (!wantsPage(request)) return next();
    const mode = typeof request.query.mode === 'string' ? request.query.mode : 'social';
    response.redirect(`/channel?${new URLSearchParams({ userId: request.params.id, mode })}`);
  });

  app.use('/uploads', express.static(fileURLToPath(new URL('uploads', import.meta.url)), { maxAge: '1d' }));
  app.get('/profiles/avatar/:id', (request, response) => {
    const person = PEOPLE.find(({ id }) => id === request.params.id);
    response.redirect(person?.avatarUrl ?? '/uploads/optimized/default-avatar-neutral.webp');
  });
}
