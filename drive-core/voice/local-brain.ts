/*
 * Decides on the phone itself what a spoken sentence asks for and acts on it at once. `handle`
 * strips the heard words, then runs a fixed chain of checks: a cry for help, open offers and
 * choices, intents, routes, ending the drive, and small talk last. The first check that takes the
 * sentence ends the chain, so the order settles which meaning wins. True means the words were
 * dealt with; false hands them back to the caller. The checks read the shared `drive` state and
 * the pending memory offer. Installing also publishes the brain on `window` and watches for a help
 * message that was cut off.
 */
import { emergencyCall } from '../../browser/emergency-call.ts';
import { onLineEnd } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { eyeState } from '../eye/eye-state.ts';
import { endDrive } from '../navigation/drive-control.ts';
import { speech } from '../navigation/speech.ts';
import { clockTime } from '../../lib/figures.ts';
import { wayLeftWords } from '../../lib/guidance/way-left-words.ts';
import { placePosition } from '../../lib/places/place-position.ts';
import { isCalledOff, isPlainYes } from '../../lib/speech/answers.ts';
import { endsDrive } from '../../lib/speech/ending.ts';
import { placeOf, readSentence } from '../../lib/speech/sentence.ts';
import { asksForWayLeft } from '../../lib/speech/way-questions.ts';
import { wayLeft } from '../navigation/way-left.ts';
import { drive, own } from '../state/drive.ts';
import { callOff, offerStop, openDriveFor, searchFor, takeChoice } from './hands-free.ts';
import { passiveMemory } from './passive-memory.ts';
import { takeAwaitedName } from './pilot-name.ts';
import { forgetPilotName, says, spokenWords } from './wake-phrase.ts';
import { whereNow } from './where-now.ts';

const mine = own('korvelRouteVoiceRequested');
const callForHelp = () => `Call ${emergencyCall(placePosition(drive.gps)).spoken} if anybody needs help.`;
/**
 * Has to fit the sentence built by `callForHelp`: digits and spaces for the number, the rest word
 * for word. If the wording changes in one place only, a cut-off help message is no longer
 * recognised and not repeated.
 */
const CALLS_FOR_HELP = /^Call [\d ]+ if anybody needs help\.$/;
const INTRO_KEY = 'ktKorvelEyeIntroDone';

/**
 * The constant `true` lets an intent return its spoken answer directly as "handled".
 */
const say = (text: string): true => {
  speech.eye(text, { isAsked: true });
  return true;
};

/** Whoever needs help hears it at once, also from an Eye that was told to be quiet. */
const tellOfHelp = () => {
  speech.hazard(callForHelp(), { force: true });
  return true;
};

interface Intent {
  phrases: string[];
  act: (text: string) => boolean;
}

const FIRST: Intent[] = [
  {
    phrases: ['reset korvel intro', 'reset korvel eye intro'],
    act: () => {
      deviceStore.remove(INTRO_KEY);
      forgetPilotName();
      // Otherwise the next sentence that nothing else takes would be kept as the driver's name.
      window.__KT_WAITING_FOR_NAME__ = false;
      return say('Korvel Eye introduction has been reset.');
    },
  },
  {
    phrases: ['run doctor', 'open doctor', 'run diagnostics', 'open diagnostics', 'diagnose'],
    act: () => {
      window.ktOpenDoctor?.('local brain');
      return say('I opened App Doctor.');
    },
  },
  {
    phrases: ['open drive', 'start open drive', 'free drive', 'start free drive'],
    act: (text) => openDriveFor(text, 'Open Drive is ready. Tell me how long you want to ride.'),
  },
];

const REMEMBERS = ['remember that', 'save that', 'yes remember it', 'yes save it'];

const THEN: Intent[] = [
  {
    phrases: ['korvel route', 'scenic route', 'quiet route'],
    act: () => {
      const dest = drive.route?.dest;
      if (!dest) return say('Korvel Route is ready. Set a destination or start Open Drive, and I will favor the calmer route.');
      mine.korvelRouteVoiceRequested = true;
      say('Switching to the Korvel Route.');
      // Not awaited, so the sentence counts as handled while the route is still being fetched.
      // `isWanted` looks at the drive when it is called, not now, and so notices a route that has
      // gone in the meantime.
      void window.KTRoute?.fetchRoute(dest, { isWanted: () => drive.route !== null });
      return true;
    },
  },
  {
    phrases: ['nevermind', 'never mind', 'cancel it|that', 'forget it', 'no? not there', 'no? not that one', '{we} have? changed my|our mind'],
    // Counts as handled even if there was nothing to call off.
    act: () => callOff() || true,
  },
  { phrases: REMEMBERS, act: () => window.KTPassiveMemory?.confirm() ?? false },
  {
    phrases: ['do not remember', 'forget that', "no don't save", 'no do not save', 'dismiss memory'],
    // Without an installed passive memory this gives false, and `handle` returns that at once
    // without trying the later checks.
    act: () => window.KTPassiveMemory?.dismiss() ?? false,
  },
];

const LAST: Intent[] = [
  {
    phrases: ['what can you do', 'help me use this', 'how do i use you', 'help'],
    act: () =>
      say(
        'You can ask me to navigate somewhere, start Open Drive, explore a Korvel Route, find nearby places, report road conditions, or just talk while we drive.',
      ),
  },
  { phrases: ['current instruction'], act: () => say(whereNow()) },
];

function timeLeft(): string {
  const { metres, seconds } = wayLeft();
  // Never less than one minute: 20 seconds round to 0 and are told as 1, while 90 seconds become
  // 2. The arrival time is worked out from the unrounded seconds.
  return wayLeftWords({ minutes: Math.max(1, Math.round(seconds / 60)), arrival: clockTime(Date.now() + seconds * 1000), metres });
}

const among = (intents: readonly Intent[], text: string) => intents.find(({ phrases }) => says(text, phrases));

/** What the phone can do by itself, without asking anybody. */
export const localBrain = {
  handle(heard: string): boolean {
    const text = spokenWords(heard);
    if (!text) return false;
    eyeState.listen();
    const sentence = readSentence(text);
    const { route } = sentence;
    if (sentence.help) {
      // The ways to a hospital are only shown; the drive goes on until one is chosen.
      if (route) searchFor(route.name);
      return tellOfHelp();
    }
    // Who has been offered to be reminded of something answers that, whatever was asked before.
    if (passiveMemory.isOffered() && (says(text, REMEMBERS) || isPlainYes(text))) return passiveMemory.confirm();
    if (takeChoice(text)) return true;
    const first = among(FIRST, text);
    if (first) return first.act(text);
    if (offerStop(sentence)) return true;
    // Only one who is already led somewhere has something to lose.
    const isWished = route && !route.isNearest && sentence.clauses.some(({ isWish }) => isWish);
    // A mere wish during a drive gets the exact command to say instead of a new route: "take me
    // home", but "take me to" before other names. When nobody is being led, the same wish starts
    // the search below.
    if (isWished && !route.isPlain && drive.navigating) return say(`To go there, say "take me ${route.name === 'home' ? '' : 'to '}${route.name}".`);
    if (route?.isPlain || isWished) {
      const destination = placeOf(route);
      searchFor(route.name);
      return say(`Searching route to ${destination}.`);
    }
    if (drive.navigating && drive.route && asksForWayLeft(sentence, drive.route.dest.name)) return say(timeLeft());
    if (endsDrive(sentence, drive.route?.dest.name)) {
      endDrive();
      return say('Navigation stopped.');
    }
    const then = among(THEN, text);
    if (then) return then.act(text);
    window.KTPassiveMemory?.maybeNotice(heard);
    window.KTPassiveMemory?.maybeOffer();
    const last = among(LAST, text);
    if (last) return last.act(text);
    // Asked this late so that a sentence with a meaning of its own is not kept as a name.
    const firstWords = takeAwaitedName(heard.trim());
    if (firstWords) void window.KTCopilot?.handleSpeech(firstWords);
    // A no that answers nobody needs no answer.
    return firstWords !== null || isCalledOff(text);
  },
};

export function installLocalBrain(): void {
  onLineEnd((line, wasCut) => {
    // The same line is already the latest hazard text, so repeating it would say it twice.
    const isSaidAnew = speech._activeOwner === 'HAZARD' && speech._lastText.HAZARD === line;
    // A turn has cut it off.
    if (CALLS_FOR_HELP.test(line) && wasCut && !isSaidAnew) speech.hazard(line, { isAsked: true });
  });
  window.KTLocalBrain = localBrain;
}
