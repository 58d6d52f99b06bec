import { kt2 } from '../../browser/kt2.ts';
import { sosOut } from '../../browser/records/open-sos.ts';
import { isCalledOff, isPlainYes } from '../../lib/speech/answers.ts';
import { corrected } from '../../lib/speech/correction.ts';
import { endsDrive, mayEndDrive } from '../../lib/speech/ending.ts';
import { onlyPhrases, wholePhrases } from '../../lib/speech/phrases.ts';
import { plainWords } from '../../lib/speech/plain-words.ts';
import { callsOffSos, mayCallOffSos, wantsElse } from '../../lib/speech/sos-called-off.ts';
import { placeOf, readSentence, type RouteWish, type Sentence } from '../../lib/speech/sentence.ts';
import { stopQuestion, wantsStop } from '../../lib/speech/stops.ts';
import { endDrive, SAME_WISH_MS, takeBackStart } from '../navigation/drive-control.ts';
import { questionAbout } from '../navigation/own-place.ts';
import { areCardsOpen } from '../navigation/route-cards.ts';
import { closeSearch } from '../navigation/search-bar.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import { attend, greeting, isWake, says, spokenWords, stripWake, WAKE } from './wake-phrase.ts';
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
  [1, /(?<!\b(?:second|third) )\b(?:one|1|first)\b/i],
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

function cancelDrive(): true {
  endDrive();
  return answer('Navigation cancelled.');
}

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
    (text) => asksFor(text, ['clear route']) || endsDrive(readSentence(text, true), drive.route?.dest.name),
    () => cancelDrive(),
  ],
  [
    (text) => drive.navigating && mayEndDrive(readSentence(text, true)),
    () => {
      handsFree.endAskedUntil = Date.now() + CHOICE_MS;
      handsFree.arm(CHOICE_MS);
      return answer('Should I end the route?');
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
    (text) => openDriveFor(text, `How long should Open Drive be? You can say ${ALL_DURATIONS}.`),
  ],
  [
    (text) => handsFree.pendingOpenDrive !== null && DURATION_ALONE.test(text) && /\b(?:hours?|hr|min|minutes?|half|2\.5)\b/.test(text),
    (text) => openDriveFor(text, `Open Drive supports ${ALL_DURATIONS}.`),
  ],
  [
    (text) => asksFor(text, ['korvel route', 'scenic route', 'make it scenic', 'take the korvel way', 'take the korvel route']),
    () => activateKorvelRoute(),
  ],
  [(text) => offerStop(readSentence(text, true)), () => true],
  [
    (text) => destinationIn(text) !== null,
    (text) => {
      const destination = destinationIn(text)!;
      // The nearest of that name is found anyway.
      searchFor(destination.name);
      return answer(`Searching for ${placeOf(destination)}.`);
    },
  ],
  [
    (text) => asksFor(text, ['what do you see', 'what are you seeing', 'what is around us', 'describe this']),
    () => answer(drive.vision.last?.reason || 'I am watching, but I do not have a strong visual read yet.'),
  ],
];

/** Lays out the ways to a place that was wanted on the way, and says what choosing one costs; false when none was. */
export function offerStop(sentence: Sentence): boolean {
  if (!drive.navigating || !wantsStop(sentence)) return false;
  const route = sentence.route!;
  searchFor(route.name);
  return answer(stopQuestion(placeOf(route), drive.route?.dest.name));
}

function destinationIn(text: string): RouteWish | null {
  const { route } = readSentence(text);
  return route?.isPlain ? route : null;
}

/** The live voice often sets off before the driver's words come written down; another search would lay its cards over the drive. */
function isLiveVoiceOnIt(): boolean {
  const { name, at } = window.__KT_LAST_TOOL__ ?? {};
  return name === 'start_navigation' && at !== undefined && Date.now() - at < SAME_WISH_MS;
}

/** Looks for the ways to a place. What the driver says next is about them. */
export function searchFor(name: string): void {
  handsFree.arm(CHOICE_MS);
  if (isLiveVoiceOnIt()) return;
  void window.KTRoute?.search(name);
  handsFree.pendingRouteChoice = true;
}

const PICKING = ['', 'take|use|choose|pick|select|start|do', 'go|start with|by|for', 'let us take|do', 'give me', '{we} will? take|want|choose'];
const PICKED = wholePhrases(
  'also',
  ...PICKING.map((picking) => `{greeting}* ${picking} {the}* route|option|number|way? one|two|three|1|2|3|first|second|third one|route|option|way?`),
);
const SETS_OUT = wholePhrases(
  'also',
  '{greeting}* start|begin {the}* navigation|navigating|route|drive|driving|it?',
  '{greeting}* go',
  '{greeting}* let us go',
  'take me there',
);
const DURATION_ALONE = onlyPhrases('{around}');

/** The route that a driver chooses, while one is to be chosen. Only who talks to the Eye may just agree. */
function chosenRoute(text: string, isMeant: boolean): number | null {
  if (!handsFree.pendingRouteChoice && !isMeant) return null;
  const words = plainWords(text);
  if (PICKED.test(words)) return handsFree.normalizeNumberWord(words);
  return isMeant && handsFree.pendingRouteChoice && (SETS_OUT.test(words) || isPlainYes(text)) ? 1 : null;
}

/** Sets out by the way that the driver chooses; false when they speak of something else. */
export function takeChoice(text: string, isMeant = handsFree.isArmed()): boolean {
  const number = chosenRoute(text, isMeant);
  return number !== null && chooseRoute(number);
}

/** Ends the search for a way, or the drive that has only just begun; false when there is neither. */
export function callOff(): boolean {
  if (areCardsOpen()) closeSearch();
  else if (!takeBackStart()) return false;
  return answer("Okay, I won't start that route.");
}

/** Starts an Open Drive, or asks how long it is to be: what is said next tells. */
export function openDriveFor(text: string, question: string): true {
  const minutes = parseOpenDriveMinutes(text);
  if (minutes !== null) return startOpenDrive(minutes);
  handsFree.pendingOpenDrive = { awaitingDuration: true };
  handsFree.arm(DURATION_MS);
  return answer(question);
}

function chooseRoute(number: number): true {
  const dest = drive.voiceRouteDest ?? drive.route?.dest;
  if (!drive.routeOptions[number - 1]) {
    handsFree.arm(NO_SUCH_ROUTE_MS);
    return answer('I do not have that route option available yet.');
  }
  if (!dest) return answer('I found route options, but I do not have the destination locked for voice start yet.');
  handsFree.pendingRouteChoice = false;
  // They may take it back.
  handsFree.arm();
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
  void window.KTRoute?.fetchRoute(dest, { isWanted: () => drive.route !== null });
  return true;
}

function handle(said: string): boolean {
  const heard = corrected(said);
  if (!heard.trim()) return false;
  const isWoken = handsFree.isWake(heard);
  const text = spokenWords(isWoken ? handsFree.stripWake(heard) : heard).toLowerCase();
  if (isWoken) {
    handsFree.arm(WOKEN_MS);
    attend({ heard, text });
    if (!text) return answer(greeting());
  }
  const sos = sosOut();
  if (sos && callsOffSos(heard)) {
    answer(kt2().sosGiveUp!());
    if (!wantsElse(heard)) return true;
  }
  // Somebody in trouble needs more than a way.
  if (readSentence(heard).help) return false;
  const isMeant = isWoken || handsFree.isArmed();
  if (isMeant && Date.now() < handsFree.endAskedUntil) {
    handsFree.endAskedUntil = 0;
    if (isPlainYes(text)) return cancelDrive();
    // Nothing else is to be called off.
    if (isCalledOff(text)) return true;
  }
  if (takeChoice(text, isMeant)) return true;
  if (!isMeant) return false;
  // A "no" may also be said to a child, unless the driver has been asked something.
  const isAsked = drive.voiceRouteDest !== undefined && questionAbout(drive.voiceRouteDest) !== undefined;
  if ((isWoken || isAsked) && isCalledOff(text) && callOff()) return true;
  if (sos === 'trying' && mayCallOffSos(text)) return answer(kt2().sosGiveUp!());
  const intent = INTENTS.find(([asks]) => asks(text));
  return intent ? intent[1](text) : false;
}

/** Turns what a driver says into what the page can do by itself. */
export const handsFree = {
  armedUntil: 0,
  pendingRouteChoice: false,
  pendingOpenDrive: null as { awaitingDuration: true } | null,
  /** So long a yes ends the drive, unless it answers what was asked after that. */
  endAskedUntil: 0,
  wakeRegex: WAKE,

  isWake,
  stripWake,
  arm: (ms = WOKEN_MS): void => void (handsFree.armedUntil = Date.now() + ms),
  isArmed: (): boolean => Date.now() < handsFree.armedUntil,
  say(text: string): void {
    window.KorvelEye?.bubble(text);
    if (drive.audioEnabled && !drive.eyeMuted) window.KorvelEye?.speak(text, { isAsked: true });
  },
  /** Who has asked for the ways by voice also chooses by voice, from when they are there. */
  offerChoice(): void {
    if (handsFree.pendingRouteChoice) handsFree.arm(CHOICE_MS);
    handsFree.pendingRouteChoice = true;
    handsFree.endAskedUntil = 0;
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
