/**
 * A browser opens six connections to a server. Whatever holds them all keeps a call for help waiting, and limits alone
 * don't mend that: so what can wait shares four.
 */
const MOST = 4;
/** All that a browser has for a server. */
const CONNECTIONS = 6;

const KINDS = {
  /** An SOS, a traffic stop's record, a new route: where all connections are held, it takes another request's. */
  urgent: { most: Infinity, after: 0 },
  /** Doesn't stand in line either: what would be lost with a page that is left, and the question whether it can be. */
  leaving: { most: Infinity, after: 1 },
  /** What the app itself is made of: somebody has tapped for it. */
  page: { most: MOST, after: 1 },
  usual: { most: MOST, after: 2 },
  /** Many at a time. A limit or a hazard ahead is small, and sooner of use. */
  map: { most: MOST - 1, after: 3 },
  /** What the page tells and nobody waits for: a server that is slow to take note must not cost anything else. */
  telling: { most: 1, after: 4 },
  /** Videos on their way to the service, which takes minutes. */
  parcel: { most: 2, after: 5 },
  /** Large files for later, over whatever link there is. */
  spare: { most: 1, after: 6 },
};
export type Turn = keyof typeof KINDS;

interface Busy {
  turn: Turn;
  sent: AbortController;
}

interface Waiting extends Busy {
  begin: () => void;
}

interface Line {
  /** The oldest first. */
  busy: Busy[];
  waiting: Waiting[];
}

const lines = new Map<string, Line>();

const standsInLine = (turn: Turn) => KINDS[turn].most <= MOST;
const hasRoom = ({ busy }: Line, turn: Turn) =>
  !standsInLine(turn) ||
  (busy.length < CONNECTIONS &&
    busy.filter((one) => standsInLine(one.turn)).length < MOST &&
    busy.filter((one) => one.turn === turn).length < KINDS[turn].most);

/** Gives up what can wait longest, and of that the oldest, which is the least likely to be answered. */
function makeRoom(line: Line): void {
  while (line.busy.length >= CONNECTIONS) {
    const given = line.busy.reduce((one, other) => (KINDS[other.turn].after > KINDS[one.turn].after ? other : one));
    line.busy = line.busy.filter((one) => one !== given);
    given.sent.abort(new DOMException('its connection was needed', 'TimeoutError'));
  }
}

function letIn(line: Line): void {
  const next = line.waiting.find(({ turn }) => hasRoom(line, turn));
  if (!next) return;
  line.waiting = line.waiting.filter((one) => one !== next);
  if (next.turn === 'urgent') makeRoom(line);
  line.busy.push(next);
  next.begin();
  letIn(line);
}

/** Sends a request once there is a connection to its server for it, at once where there is. Rejects when nobody wants it any more. */
export function sendInTurn<T>(server: string, turn: Turn, sent: AbortController, send: () => Promise<T>): Promise<T> {
  const wanted = sent.signal;
  const line = lines.get(server) ?? { busy: [], waiting: [] };
  lines.set(server, line);
  return new Promise((resolve, reject) => {
    const giveUp = () => {
      line.waiting = line.waiting.filter((one) => one !== mine);
      reject(wanted.reason as Error);
    };
    const free = () => {
      line.busy = line.busy.filter((one) => one !== mine);
      letIn(line);
    };
    const mine: Waiting = {
      turn,
      sent,
      begin() {
        wanted.removeEventListener('abort', giveUp);
        resolve(send().finally(free));
      },
    };
    if (wanted.aborted) return giveUp();
    wanted.addEventListener('abort', giveUp);
    const behind = line.waiting.findIndex((one) => KINDS[one.turn].after > KINDS[turn].after);
    line.waiting.splice(behind < 0 ? line.waiting.length : behind, 0, mine);
    letIn(line);
  });
}
