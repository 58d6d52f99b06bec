import { access } from 'node:fs/promises';
import { extname, join } from 'node:path';
import compression from 'compression';
import type { Request, RequestHandler, Response } from 'express';
import { answerFailure } from './failure-pages.ts';

export type Headers = Readonly<Record<string, string>>;

/** Sends one file. Its headers win over those that earlier steps have set. */
export function page(root: string, file: string, headers: Headers = {}): RequestHandler {
  return async (req, res) => res.sendFile(await formFor(req, res, root, file), { root, headers });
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

/** The build lays packed forms beside each file that gets smaller by them, the smallest last. */
export const PACKED = { gzip: '.gz', br: '.br' } as const;

/** The file itself, or its packed form for who takes that. A part of a file is sent as it is, since its range counts plain bytes. */
async function formFor(req: Request, res: Response, root: string, file: string): Promise<string> {
  const isThere = await access(join(root, file + PACKED.br)).then(() => true, () => false);
  if (!isThere) return file;
  res.locals.isPacked = true;
  res.vary('Accept-Encoding');
  const encoding = (['br', 'gzip'] as const).find((one) => req.acceptsEncodings(one));
  if (!encoding || req.headers.range) return file;
  res.set('Content-Encoding', encoding).type(extname(file));
  return file + PACKED[encoding];
}

/** Has the folders after it send packed forms. */
export function packed(root: string): RequestHandler {
  return async (req, res, next) => {
    if (req.method === 'GET' || req.method === 'HEAD') {
      const file = extname(req.path) ? req.path : `${req.path}.html`;
      const form = await formFor(req, res, join(root, req.baseUrl), file);
      if (form !== file) req.url = form;
    }
    next();
  };
}

/** Scripts and styles that were built elsewhere, without packed forms, are packed for each phone anew. */
export const compressed: RequestHandler = compression({
  filter: (req, res) => !req.headers.range && !(res as Response).locals.isPacked && compression.filter(req, res),
});
