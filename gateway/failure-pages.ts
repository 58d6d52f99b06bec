import type { Request, Response } from 'express';

/** Browsers that open an address name HTML first; scripts and other programs take anything. */
const isPerson = (req: Request) => req.accepts(['text', 'json', 'html']) === 'html';

/** Whoever asked for a packed file may be told in plain text why there is none. */
export const unpack = (res: Response): void => res.removeHeader('Content-Encoding');

/** People get a page that leads back to the map, programs the plain answer. */
export function answerFailure(root: string, page: 'not-found.html' | 'no-answer.html', res: Response, answerPlainly: () => void): void {
  unpack(res);
  if (isPerson(res.req)) res.sendFile(page, { root }, (error) => error && !res.headersSent && !res.destroyed && answerPlainly());
  else answerPlainly();
}

export function answerNotFound(root: string, res: Response): void {
  res.status(404);
  answerFailure(root, 'not-found.html', res, () => res.type('text/plain').send('Not Found'));
}
