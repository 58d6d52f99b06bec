import type { Request, Response } from 'express';

const PAGE = 'not-found.html';

/** Browsers that open an address name HTML first; scripts and other programs take anything. */
const isPerson = (req: Request) => req.accepts(['text', 'json', 'html']) === 'html';

/** People get a page that leads back to the map, programs a plain answer. */
export function answerNotFound(root: string, req: Request, res: Response): void {
  const plain = () => res.type('text/plain').send('Not Found');
  res.status(404);
  if (isPerson(req)) res.sendFile(PAGE, { root }, (error) => error && !res.headersSent && !res.destroyed && plain());
  else plain();
}
