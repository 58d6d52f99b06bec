import { setImmediate as nextRound } from 'node:timers/promises';
import type { Request, RequestHandler } from 'express';
import { blockOf } from '../gateway/networks.ts';
import { phoneOf } from './account/drives.ts';
import { networkOf } from './room.ts';

/** Who waits for something, and for what of all that a phone asks. */
export interface Asker {
  network: string;
  phone: string;
  /** Whether the phone has driven on an earlier day. */
  isKnown?: boolean;
  what?: string;
}

/** `/api/korvel-tambo/map/tiles/14/4957/6059` asks for a tile. */
const PATH_PARTS = 5;

export const askerOf = (request: Request): Asker => ({
  network: networkOf(request),
  phone: phoneOf(request) ?? '',
  isKnown: request.res?.locals.isKnown === true,
  what: request.path.split('/', PATH_PARTS).join('/'),
});

/** After so long, the time that somebody has used counts half: whoever has just opened a page doesn't wait for long. */
const HALF_LIFE_MS = 1000;
/** Whose block has waited longer than this for its turn goes first: somebody may have hundreds that have used nothing yet. */
const PATIENCE_MS = 500;
/** Some homes have a whole block, and some carriers give one, or an address, to a town: its drivers mostly ask for little things, so many get through in a turn. */
const BLOCK_TURN_MS = 250;
/** Whoever has used no more than this is no worse off than a name that has just been invented. */
const FEW_MS = 20;
/** More than there are kinds of requests; some paths name a record. */
const MOST_KINDS = 1000;

/** Names cost nothing, so all phones of a network that nobody knows count as one beside each that has driven. */
const groupOf = ({ network, phone, isKnown }: Asker) => `${network} ${isKnown ? phone : '*'}`;

/**
 * A queue in which whoever has used the least time lately goes first. Blocks come before their networks, and these before
 * phones. Of what one phone asks for, what took the least the last time comes first.
 */
export function fairQueue<T extends Asker>() {
  type Waiting = { one: T; block: string; network: string; who: string; since: number };
  const waiting: Waiting[] = [];
  /** Who used some last comes last. */
  const used = new Map<string, { ms: number; at: number }>();
  const usual = new Map<string, number>();
  /** What has begun, and when. */
  const going = new Map<T, number>();
  /** In its turn each driver of a block is heard once, and those together that nobody knows in a network. */
  let turn = { block: '', ms: 0, heard: new Set<string>() };

  const usedBy = (who: string, now: number) => {
    const { ms, at } = used.get(who) ?? { ms: 0, at: now };
    return ms * 0.5 ** ((now - at) / HALF_LIFE_MS);
  };
  const settle = (one: T, now: number) => {
    const { network, phone, what = '' } = one;
    const begun = going.get(one) ?? now;
    if (turn.block === blockOf(network)) turn.ms += now - begun;
    for (const who of new Set([blockOf(network), network, groupOf(one), `${network} ${phone}`])) {
      const ms = usedBy(who, now) + now - begun;
      used.delete(who);
      used.set(who, { ms, at: now });
    }
    for (const who of used.keys()) {
      if (usedBy(who, now) > 1) break;
      used.delete(who);
    }
    if (usual.size > MOST_KINDS) usual.clear();
    usual.set(what, now - begun);
  };

  const hasTurn = ({ block, one }: Waiting) => turn.ms < BLOCK_TURN_MS && block === turn.block && !turn.heard.has(groupOf(one));
  const impatienceOf = (next: Waiting, by: 'block' | 'network', now: number) =>
    Math.max(0, now - Math.max(next.since, used.get(next[by])?.at ?? 0) - PATIENCE_MS);
  const compareBy = (by: 'block' | 'network', a: Waiting, b: Waiting, now: number) =>
    impatienceOf(b, by, now) - impatienceOf(a, by, now) || usedBy(a[by], now) - usedBy(b[by], now);

  const compare = (a: Waiting, b: Waiting, now: number) =>
    Number(hasTurn(b)) - Number(hasTurn(a)) ||
    compareBy('block', a, b, now) ||
    compareBy('network', a, b, now) ||
    usedBy(groupOf(a.one), now) - usedBy(groupOf(b.one), now) ||
    Math.floor(usedBy(a.who, now) / FEW_MS) - Math.floor(usedBy(b.who, now) / FEW_MS) ||
    (usual.get(a.one.what ?? '') ?? 0) - (usual.get(b.one.what ?? '') ?? 0);

  return {
    push(one: T): void {
      const { network, phone } = one;
      waiting.push({ one, block: blockOf(network), network, who: `${network} ${phone}`, since: performance.now() });
    },
    /** The next one, of a network that has nothing going on. */
    take(): T | undefined {
      const now = performance.now();
      const busy = new Set([...going.keys()].map(({ network }) => network));
      let first = -1;
      for (const [i, next] of waiting.entries()) {
        if (!busy.has(next.network) && (first < 0 || compare(next, waiting[first]!, now) < 0)) first = i;
      }
      if (first < 0) return undefined;
      const [next] = waiting.splice(first, 1) as [Waiting];
      const { one, block } = next;
      if (!hasTurn(next)) turn = { block, ms: 0, heard: new Set() };
      turn.heard.add(groupOf(one));
      going.set(one, now);
      return one;
    },
    done(one: T): void {
      settle(one, performance.now());
      going.delete(one);
    },
  };
}

/** Does a few things at once, one for each network. */
export function fewAtOnce(most: number) {
  const queue = fairQueue<Asker & { begin: () => Promise<void> }>();
  let going = 0;
  const goOn = async () => {
    // Whatever has come in by now may go first.
    await nextRound();
    for (let next = queue.take(); next; next = queue.take()) {
      await next.begin();
      queue.done(next);
    }
    going--;
  };
  return <Result>(asker: Asker, work: () => Promise<Result>): Promise<Result> =>
    new Promise((resolve, reject) => {
      queue.push({ ...asker, begin: () => work().then(resolve, reject) });
      if (going >= most) return;
      going++;
      void goOn();
    });
}

/** Does one thing after the other. */
export const oneByOne = () => fewAtOnce(1);

/** With many endpoints, Express looks for the right one in several rounds of events. */
const ROUNDS = 3;
const MOST_ROUNDS = 200;

/** Answers requests one at a time. What an answer waits for, such as a thread, keeps nobody else waiting. */
export function inTurn(isKnown: (phone: { deviceId: string }) => boolean): RequestHandler {
  const turn = oneByOne();
  let arrived = 0;
  return (request, response, next) => {
    arrived++;
    const deviceId = phoneOf(request);
    response.locals.isKnown = deviceId !== null && isKnown({ deviceId });
    void turn(askerOf(request), async () => {
      if (response.destroyed) return;
      next();
      // Each round lets in one connection. As long as more come, the next turn may be theirs.
      for (let round = 0, quiet = 0; quiet < ROUNDS && round < MOST_ROUNDS; round++) {
        const before = arrived;
        await nextRound();
        quiet = arrived === before ? quiet + 1 : 0;
      }
    });
  };
}
