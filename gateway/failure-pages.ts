import type { Request, Response } from 'express';

/** Browsers that open an address name HTML first; scripts and other programs take anything. */
const isPerson = (req: Request) => req.accepts(['text', 'json', 'html']) === 'html';

/** People get a page that leads back to the map, programs the plain answer. */
export function answerFailure(root: string, page: 'not-found.html' | 'no-answer.html', res: Response, answerPlainly: () => void): void {
  if (isPerson(res.req)) res.sendFile(page, { root }, (error) => error && !res.headersSent && !res.destroyed && answerPlainly());
  else answerPlainly();
}

export function answerNotFound(root: string, res: Response): void {
  res.status(404);
  answerFailure(root, 'not-found.html', res, () => res.type('text/plain').send('Not Found'));
}
