import { corrected } from '../../lib/speech/correction.ts';
import { placeOf, readSentence, type RouteWish } from '../../lib/speech/sentence.ts';
import { eyeState } from '../eye/eye-state.ts';
import { endDrive } from '../navigation/drive-control.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import { greeting, says, showAttention, spokenWords } from './wake-phrase.ts';
import { whereNow } from './where-now.ts';

const mine = own('openDriveIntent', 'korvelRouteVoiceRequested');

const WOKEN_MS = 9000;
const DURATION_MS = 12_000;
const CHOICE_MS = 20_000;
const NO_SUCH_ROUTE_MS = 7000;
const SPARE_MINUTES = 10;

const DURATIONS: ReadonlyArray<[minutes: number, label: string]> = [
  [30, 'thirty minutes'],
  [60, 'one hour'],
  [90, 'one and a half hours'],
  [120, 'two hours'],
  [150, 'two and a half hours'],
  [180, 'three hours'],
];
const ALL_DURATIONS = 'thirty minutes, one hour, one and a half hours, two hours, two and a half hours, or three hours';

/** The first that fits counts. */
const SPOKEN_DURATIONS: ReadonlyArray<[minutes: number, words: RegExp]> = [
  [30, /\b(?:30|thirty)\s*(?:minutes?|min)\b/],
  [60, /^(?!.*\bhalf\b).*\b(?:1|one|an|a)\s*(?:hr|hour)\b/],
  [90, /\bhour\s*(?:and|&)\s*a half\b|\b(?:1\.5|one and a half)\s*(?:hours?|hr)\b/],
  [120, /^(?!.*\bhalf\b).*\b(?:2|two)\s*(?:hr|hours?)\b/],
  [150, /\b(?:two and a half|2\.5)\b/],
  [180, /\b(?:3|three)\s*(?:hr|hours?)\b/],
];

const NUMBERS = [
  [1, /\b(?:one|1|first)\b/i],
  [2, /\b(?:two|2|second)\b/i],
  [3, /\b(?:three|3|third)\b/i],
] as const;

const parseOpenDriveMinutes = (text: string): number | null =>
  SPOKEN_DURATIONS.find(([, words]) => words.test(text.toLowerCase()))?.[0] ?? null;
const minutesLabel = (minutes: number): string => DURATIONS.find(([known]) => known === minutes)?.[1] ?? `${minutes} minutes`;

type Intent = (text: string) => boolean;
const asksFor = (text: string, phrases: readonly string[]) => says(text, phrases, true);

const answer = (text: string): true => {
  handsFree.say(text);
  return true;
};

/** What a driver may ask for once the Eye listens. The first that fits is done. */
const INTENTS: ReadonlyArray<[asks: Intent, act: Intent]> = [
  [
    (text) =>
      window.KTAppDoctor !== undefined &&
      (asksFor(text, [
        'app doctor',
        'run doctor',
        'open doctor',
        'run diagnostics',
        'open diagnostics',
        'doctor',
        'diagnose',
        'what is wrong',
      ]) ||
        /\bwhy\b.*\bnot working\b/.test(text)),
    () => {
      window.ktOpenDoctor?.('voice doctor');
      return answer('I ran App Doctor and opened the diagnosis.');
    },
  ],
  [(text) => asksFor(text, ['repeat', 'say that again', 'what did you say', 'last instruction']), () => answer(whereNow())],
  [
    (text) => asksFor(text, ['cancel route', 'stop navigation', 'end navigation', 'clear route']),
    () => {
      endDrive();
      return answer('Navigation cancelled.');
    },
  ],
  [
    (text) => asksFor(text, ['confirm report', 'yes report it']),
    () => {
      window.KTHazardBrain?.confirm();
      return true;
    },
  ],
  [
    (text) => asksFor(text, ['ignore report', 'no report', 'do not report']),
    () => {
      window.KTHazardBrain?.reject();
      return true;
    },
  ],
  [
    (text) => asksFor(text, ['open drive', 'free ride', 'free drive', 'scenic drive', 'timed drive']),
    (text) => {
      const minutes = parseOpenDriveMinutes(text);
      if (minutes !== null) return startOpenDrive(minutes);
      handsFree.say(`How long should Open Drive be? You can say ${ALL_DURATIONS}.`);
      handsFree.pendingOpenDrive = { awaitingDuration: true };
      handsFree.arm(DURATION_MS);
      return true;
    },
  ],
  [
    (text) => handsFree.pendingOpenDrive !== null && parseOpenDriveMinutes(text) !== null,
    (text) => startOpenDrive(parseOpenDriveMinutes(text)!),
  ],
  [
    (text) => asksFor(text, ['korvel route', 'scenic route', 'make it scenic', 'take the korvel way', 'take the korvel route']),
    () => activateKorvelRoute(),
  ],
  [
    (text) => destinationIn(text) !== null,
    (text) => {
      const destination = destinationIn(text)!;
      handsFree.say(`Searching for ${placeOf(destination)}.`);
      // The nearest of that name is found anyway.
      void window.KTRoute?.search(destination.name);
      handsFree.pendingRouteChoice = true;
      handsFree.arm(CHOICE_MS);
      return true;
    },
  ],
  [
    (text) => asksFor(text, ['what do you see', 'what are you seeing', 'what is around us', 'describe this']),
    () => answer(drive.vision.last?.reason || 'I am watching, but I do not have a strong visual read yet.'),
  ],
];

function destinationIn(text: string): RouteWish | null {
  const { route } = readSentence(text);
  return route?.isPlain ? route : null;
}

/** The route that a number among the words chooses, while one is to be chosen. */
function chosenRoute(text: string): number | null {
  if (!handsFree.pendingRouteChoice && !handsFree.isArmed()) return null;
  const isNumber = /^\s*(?:one|two|three|1|2|3|first|second|third)\s*$/.test(text);
  return isNumber || asksFor(text, ['route', 'option', 'number']) ? handsFree.normalizeNumberWord(text) : null;
}

function chooseRoute(number: number): true {
  const dest = drive.voiceRouteDest ?? drive.route?.dest;
  if (!drive.routeOptions[number - 1]) {
    handsFree.arm(NO_SUCH_ROUTE_MS);
    return answer('I do not have that route option available yet.');
  }
  if (!dest) return answer('I found route options, but I do not have the destination locked for voice start yet.');
  handsFree.pendingRouteChoice = false;
  handsFree.say(`Route ${number} selected. Starting navigation.`);
  window.KTRoute?.startNav(number - 1, dest);
  return true;
}

function startOpenDrive(minutes: number): true {
  if (!DURATIONS.some(([known]) => known === minutes)) return answer(`Open Drive supports ${ALL_DURATIONS}.`);
  const maxMinutes = minutes + SPARE_MINUTES;
  mine.openDriveIntent = { minutes, maxMinutes, requestedAt: Date.now(), voice: true };
  if (window.KTOpenDrive?.start) {
    window.KTOpenDrive.start(minutes);
  } else {
    const most = minutesLabel(maxMinutes);
    handsFree.say(`Open Drive ${minutesLabel(minutes)} is queued. Route generation must stay within ${most} maximum.`);
    note('OPEN_DRIVE', 'Voice Open Drive intent queued', mine.openDriveIntent);
  }
  handsFree.pendingOpenDrive = null;
  return true;
}

function activateKorvelRoute(): true {
  mine.korvelRouteVoiceRequested = true;
  const dest = drive.route?.dest;
  note('ROUTE', 'Korvel Route voice requested', { hasRoute: dest !== undefined });
  if (!dest) return answer('Korvel Route is ready. Set a destination or start Open Drive and I will favor the scenic route.');
  handsFree.say('Switching to the Korvel Route.');
  void window.KTRoute?.fetchRoute(dest);
  return true;
}

function handle(said: string): boolean {
  const heard = corrected(said);
  if (!heard.trim()) return false;
  const isWoken = handsFree.isWake(heard);
  const text = spokenWords(isWoken ? handsFree.stripWake(heard) : heard).toLowerCase();
  if (isWoken) {
    handsFree.arm(WOKEN_MS);
    eyeState.listen();
    showAttention();
    note('VOICE', 'Wake phrase heard', { heard, text });
    if (!text) return answer(greeting());
  }
  const number = chosenRoute(text);
  if (number) return chooseRoute(number);
  if (!isWoken && !handsFree.isArmed()) return false;
  const intent = INTENTS.find(([asks]) => asks(text));
  return intent ? intent[1](text) : false;
}

/** Turns what a driver says into what the page can do by itself. */
export const handsFree = {
  armedUntil: 0,
  pendingRouteChoice: false,
  pendingOpenDrive: null as { awaitingDuration: true } | null,
  wakeRegex: /^\s*(?:hey[\s,]+)?korvel(?:\s*eye)?[\s,.:;-]*/i,

  isWake: (text: string): boolean => handsFree.wakeRegex.test(text),
  stripWake: (text: string): string => text.replace(handsFree.wakeRegex, '').trim(),
  arm: (ms = WOKEN_MS): void => void (handsFree.armedUntil = Date.now() + ms),
  isArmed: (): boolean => Date.now() < handsFree.armedUntil,
  say(text: string): void {
    window.KorvelEye?.bubble(text);
    if (drive.audioEnabled && !drive.eyeMuted) window.KorvelEye?.speak(text, { isAsked: true });
  },
  normalizeNumberWord: (text: string): number | null => NUMBERS.find(([, word]) => word.test(text))?.[0] ?? null,
  handle,
  parseOpenDriveMinutes,
  chooseRoute,
  startOpenDrive,
  minutesLabel,
  activateKorvelRoute,
};

export function installHandsFree(): void {
  window.KTHandsFree = handsFree;
}
