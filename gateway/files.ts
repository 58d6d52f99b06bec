import { join } from 'node:path';
import compression from 'compression';
import type { RequestHandler } from 'express';
import { answerFailure } from './failure-pages.ts';

export type Headers = Readonly<Record<string, string>>;

/** Sends one file. Its headers win over those that earlier steps have set. */
export function page(root: string, file: string, headers: Headers = {}): RequestHandler {
  return (_req, res) => res.sendFile(file, { root, headers });
}

/** The same, but a failure is logged, and programs are told of it in words of its own. */
export function reportedPage(
  root: string,
  file: string,
  headers: Headers,
  onFailure: { log: string; answer: string },
): RequestHandler {
  return (_req, res) =>
    res.sendFile(file, { root, headers }, (error?: Error & { status?: number }) => {
      // A phone that leaves early is no failure.
      if (!error || res.destroyed) return;
      console.error(onFailure.log, error);
      if (res.headersSent) return;
      res.status(error.status ?? 500);
      answerFailure(root, 'not-found.html', res, () => res.type('text/plain').send(onFailure.answer));
    });
}

export function sendPublic(publicDir: string, file: string): RequestHandler {
  const send = reportedPage(publicDir, file, {}, {
    log: `[gateway] sendPublic failed for ${file}`,
    answer: `sendPublic_failed:${file}`,
  });
  return (req, res, next) => {
    console.log(`[gateway] sendPublic ${file} => ${join(publicDir, file)}`);
    return send(req, res, next);
  };
}

/** Scripts and styles travel over phone links. A part of a file is sent as it is, since its range counts plain bytes. */
export const compressed: RequestHandler = compression({
  filter: (req, res) => !req.headers.range && compression.filter(req, res),
});
