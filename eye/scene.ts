const RECENT_MS = 12_000;
const COUNTED_FROM = 0.45;
const MOST_NAMED = 5;
/** What cameras see on roads every day. The model takes a bus for a train, and must be surer of anything else. */
const USUAL = new Set([
  'person',
  'bicycle',
  'car',
  'motorcycle',
  'bus',
  'truck',
  'dog',
  'cat',
  'stop sign',
  'traffic light',
  'fire hydrant',
]);
const UNUSUAL_FROM = 0.65;
const VEHICLES = ['car', 'truck', 'bus', 'motorcycle'];

export interface Seen {
  class?: string;
  score?: number;
}

/** One pass of the object detector. */
export interface SceneFrame {
  ts: number;
  predictions: Seen[];
}

export interface SceneSummaryItem {
  class: string;
  count: number;
  /** How many there were in a frame, on average. */
  freq: number;
}

const QUESTION =
  /what (?:do|can) you see|what do you observe|what are you seeing|describe what|describe the scene|describe your view|look around|what(?:'s| is) (?:in front|ahead|around)/i;

export const isSceneQuestion = (said: string) => QUESTION.test(said.replaceAll('’', "'"));

const recentFrames = (memory: unknown, now: number): SceneFrame[] =>
  Array.isArray(memory) ? (memory as SceneFrame[]).filter(({ ts }) => now - ts < RECENT_MS) : [];

/** How often each class was seen, the most frequent first; equal ones as they were first met. */
export function countClasses(seen: Seen[], from = COUNTED_FROM): Array<[name: string, count: number]> {
  const counts = new Map<string, number>();
  for (const { class: name, score = 0 } of seen) {
    if (name && (USUAL.has(name) ? score >= from : score > UNUSUAL_FROM)) counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  return [...counts].sort(([, a], [, b]) => b - a);
}

const allOf = (frames: SceneFrame[]) => frames.flatMap(({ predictions }) => predictions ?? []);

/** Null when nothing was seen lately. */
export function summarize(memory: unknown, now: number): SceneSummaryItem[] | null {
  const frames = recentFrames(memory, now);
  const items = countClasses(allOf(frames)).map(([name, count]) => ({ class: name, count, freq: count / frames.length }));
  return items.length ? items : null;
}

/** The same for the chat service, which also hears of what was barely made out. */
export function chatVision(memory: unknown, now: number) {
  const frames = recentFrames(memory, now);
  return countClasses(allOf(frames), 0.4).map(([name, count]) => ({
    class: name,
    seenFrames: count,
    frequency: count / frames.length,
  }));
}

/** The same two cars are in every frame, and are two cars. */
function mostAtOnce(frames: Seen[][]): Array<[name: string, count: number]> {
  const most = new Map<string, number>();
  for (const [name, count] of frames.flatMap((seen) => countClasses(seen))) most.set(name, Math.max(count, most.get(name) ?? 0));
  return [...most].sort(([, a], [, b]) => b - a);
}

/** What the camera has seen in the last seconds, in words. */
export function sceneAnswer(memory: unknown, now: number): string {
  const frames = recentFrames(memory, now)
    .map(({ predictions }) => predictions)
    .filter((seen) => seen?.length);
  if (!frames.length) {
    return "I'm looking, but I don't see anything specific right now. Make sure Eye View is open and the camera has a clear view.";
  }
  const counts = mostAtOnce(frames);
  if (!counts.length) return "I'm scanning the scene, but I don't have a confident object read yet.";

  const named = counts
    .slice(0, MOST_NAMED)
    .map(([name, count]) => (count === 1 ? `one ${name}` : `${count} ${name}${name.endsWith('s') ? 'es' : 's'}`));
  const total = (names: string[]) => counts.some(([name]) => names.includes(name));
  const [people, vehicles] = [total(['person']), total(VEHICLES)];
  const remark =
    people && vehicles
      ? ' There are both pedestrians and traffic in view.'
      : people
        ? ' Pedestrians are visible.'
        : vehicles
          ? ' Vehicle traffic is visible.'
          : '';
  return `I can see ${named.join(', ')}.${remark}`;
}
