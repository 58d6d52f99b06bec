/**
 * A browser opens six connections to a server. Whatever holds them all keeps a call for help waiting, and limits alone
 * don't mend that: so what can wait shares four.
 */
const MOST = 4;

const KINDS = {
  /** Doesn't stand in line: an SOS, a traffic stop's record, a new route. Also what would be lost with a page that is left. */
  urgent: { most: Infinity, after: 0 },
  /** What the app itself is made of: somebody has tapped for it. */
  page: { most: MOST, after: 0 },
  usual: { most: MOST, after: 1 },
  /** Many at a time. A limit or a hazard ahead is small, and sooner of use. */
  map: { most: MOST - 1, after: 2 },
  /** What the page tells and nobody waits for: a server that is slow to take note must not cost anything else. */
  telling: { most: 1, after: 3 },
  /** Large files for later, over whatever link there is. */
  spare: { most: 1, after: 4 },
};
export type Turn = keyof typeof KINDS;

interface Waiting {
  turn: Turn;
  begin: () => void;
}

interface Line {
  busy: Turn[];
  waiting: Waiting[];
}

const lines = new Map<string, Line>();

const heldBy = ({ busy }: Line, turn: Turn) => busy.filter((one) => one === turn).length;
const hasRoom = (line: Line, turn: Turn) =>
  turn === 'urgent' || (line.busy.length - heldBy(line, 'urgent') < MOST && heldBy(line, turn) < KINDS[turn].most);

function letIn(line: Line): void {
  const next = line.waiting.find(({ turn }) => hasRoom(line, turn));
  if (!next) return;
  line.waiting = line.waiting.filter((one) => one !== next);
  line.busy.push(next.turn);
  next.begin();
  letIn(line);
}

/** Sends a request once there is a connection to its server for it, at once where there is. Rejects when nobody wants it any more. */
export function sendInTurn<T>(server: string, turn: Turn, wanted: AbortSignal, send: () => Promise<T>): Promise<T> {
  const line = lines.get(server) ?? { busy: [], waiting: [] };
  lines.set(server, line);
  const free = () => {
    line.busy.splice(line.busy.indexOf(turn), 1);
    letIn(line);
  };
  return new Promise((resolve, reject) => {
    const giveUp = () => {
      line.waiting = line.waiting.filter((one) => one !== mine);
      reject(wanted.reason as Error);
    };
    const mine = {
      turn,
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
