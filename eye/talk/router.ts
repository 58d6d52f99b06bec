import { provide } from '../../browser/kt2.ts';
import { kt2 } from '../../browser/kt2.ts';
import { sosOut } from '../../browser/records/open-sos.ts';
import { heardAs, isCalled, isOverheard } from '../../browser/voice/hearing.ts';
import { isFalseAlarm, readAnswer } from '../../lib/speech/answers.ts';
import { mayNeedHelp } from '../../lib/speech/overheard.ts';
import { isQuestion, readSentence, type Sentence } from '../../lib/speech/sentence.ts';
import { tellsOfDanger } from '../../lib/speech/sightings.ts';
import { despairs } from '../../lib/speech/trouble.ts';
import { lacksPlace } from '../../lib/speech/unfinished.ts';
import { dropQuestion } from '../question.ts';
import { asOneRequest, joinRequest, type Share } from '../request.ts';
import { isSosStarting, toast } from '../shown.ts';
import { installVoiceWatch } from '../voice.ts';
import { isSceneQuestion } from '../scene.ts';
import { withoutWakeWords } from '../../lib/speech/wake-words.ts';
import { capabilityMembers } from './capabilities.ts';
import { askChat } from './chat.ts';
import { COMMANDS, type Doing } from './command-table.ts';
import { eyeDiag, eyeLog } from './diagnostics.ts';
import { getEyeSettings } from './eye-settings.ts';
import { familyAmong, familyIn } from './intent-families.ts';
import { localAnswer } from './local-answers.ts';
import { eyeClassifyIntent } from './local-intent.ts';
import { CANNOT_LOOK, canLook, describeScene, hasSeenSomething, lookNow } from './look.ts';
import { isMuteStored } from './mute.ts';
import { askWhereTo, eyeNavigateTo } from './navigate-to.ts';
import { isOfferFor, makeOffer } from './offers.ts';
import { checkOneWay } from './one-way-check.ts';
import { eyePassiveHazardCheck } from './passive-check.ts';
import { getPilotName, pilotGreeting } from './pilot.ts';
import { readRequest } from './read-request.ts';
import { installSpokenSos, offerHelp } from './spoken-sos.ts';
import { eyeVisionHook } from './vision-hook.ts';

/** True when a command took the text, false when there was none; every other answer comes by itself. */
type Result = boolean | undefined;

/** What nobody has said to the Eye is a wish at most: it asks before it calls for help or leads them anywhere. */
function readHeard(said: string): Sentence {
  const sentence = readRequest(said);
  if (isCalled() && !sentence.help && despairs(sentence.clauses)) return { ...sentence, help: 'likely' };
  if (!isOverheard()) return sentence;
  const { help, route } = sentence;
  return { ...sentence, help: help && mayNeedHelp(said) ? 'likely' : null, route: route && { ...route, isPlain: false } };
}

/** Whoever may need help comes before all else that they have said. */
function helpFirst(said: string, sentence: Sentence, share: Share): boolean {
  if (!sentence.help || !kt2().sosTrigger) return false;
  if (isSosStarting()) {
    // It is on its way.
    share.finish();
    return true;
  }
  if (sosOut() === 'sending') {
    share.answer('Your SOS is being sent.', { isVital: true });
    return true;
  }
  if (sentence.help === 'called') return runCommand(said, sentence, share, CALL);
  if (REPORTS.some(({ hear }) => hear(sentence, said))) return false;
  offerHelp(share, () => void runCommand(said, { ...sentence, help: null }, joinRequest('router')));
  return true;
}

const CALL = COMMANDS.filter(({ name }) => name === 'sos');
const REPORTS = COMMANDS.filter(({ name }) => name.startsWith('report-'));

function runCommand(said: string, sentence: Sentence, share: Share, commands = COMMANDS): boolean {
  for (const { name, leaves, hear, run } of commands) {
    const heard = hear(sentence, said);
    if (!heard) continue;
    // Among others in the car it may be said to somebody else.
    if (leaves && isOverheard() && kt2().routeGet?.()?.active) {
      share.ask(`Should I ${leaves}?`, () => run(doingWith(joinRequest('router')), heard, sentence), { isFinal: true });
      return true;
    }
    // The next yes is no longer about what was asked before; a question may be about that.
    if (!isQuestion(sentence)) dropQuestion();
    try {
      run(doingWith(share), heard, sentence);
    } catch (error) {
      console.error(`[Korvel Eye] ${name} failed`, error);
    }
    share.finish();
    return true;
  }
  return false;
}

const doingWith = ({ answer }: Share): Doing => ({
  answer,
  safely(capability, step) {
    try {
      step();
    } catch (error) {
      console.error(`[Korvel Eye] ${capability} failed`, error);
      toast(`Korvel Eye: error in ${capability}`);
    }
  },
});

/** The capability core takes these at their word: there is nothing to offer, and nobody to ask. */
const opensCapture = (said: string) => Boolean(kt2().eyeDo) && /capture|ride_post/.test(eyeClassifyIntent(said).intent);
/** "Look ahead" is also said to whoever drives. */
const isForCore = (said: string) => opensCapture(said) || (Boolean(kt2().eyeDo) && /^\W*scan (?:ahead|the road)\b/i.test(said));

/** Answers what no command takes. */
function converse(said: string, sentence: Sentence, share: Share): void {
  if (opensCapture(said)) return;
  const family = familyIn(sentence) ?? (isCalled() && !isQuestion(sentence) && !tellsOfDanger(sentence) ? familyAmong(said, sentence) : undefined);
  if (readAnswer(said) === 'no' || (sentence.clauses.length && sentence.clauses.every(({ act }) => act === 'forbids'))) {
    // A no needs no answer.
    share.finish();
  } else if (lacksPlace(said)) {
    share.finish();
    askWhereTo();
  } else if (family && isOfferFor(family, sentence)) makeOffer(family, sentence, share);
  else if (kt2().hazardOpen && tellsOfDanger(sentence)) share.ask('Want me to report that?', () => kt2().hazardOpen?.());
  else if (isSceneQuestion(said)) void describe(share);
  else {
    const answer = localAnswer(withoutWakeWords(said), sentence);
    if (answer) {
      share.answer(answer);
      // A service would know less, and later. A remark may still be worth a report.
      if (isQuestion(sentence)) share.finish();
    } else void askChat(said, share);
  }
}

async function describe(share: Share): Promise<void> {
  if (!canLook()) return share.answer(CANNOT_LOOK);
  share.think();
  await lookNow();
  // Who sees nothing leaves the answer to whoever knows more.
  if (hasSeenSomething()) share.answer(describeScene());
  else share.fail(describeScene());
}

function route(said: unknown): Result {
  if (typeof said !== 'string' || !said) return false;
  const share = joinRequest('router');
  const sentence = readHeard(said);
  if (helpFirst(said, sentence, share) || runCommand(said, sentence, share)) return true;
  converse(said, sentence, share);
  return undefined;
}

const eyeCommand = (said = ''): Result =>
  asOneRequest(() => {
    if (said && kt2().routeGet?.()?.active) {
      const share = joinRequest('router');
      // Behind the answer, and not at all when the request was a report itself.
      setTimeout(() => share.afterwards(() => kt2().eyePassiveHazardCheck?.(said)));
    }
    eyeLog('command', said);
    return route(said);
  });

/** Whether words that nobody asked for are plainly meant for the Eye: all of them want what it can do. */
function isEyeCommand(said: string): boolean {
  if (isSosStarting()) return isFalseAlarm(said);
  const sentence = readSentence(said);
  if (isCalled() ? sentence.help : mayNeedHelp(said)) return true;
  const isWanted = sentence.clauses.length > 0 && sentence.clauses.every(({ act }) => act === 'wants');
  if (!isWanted || sentence.isCompany) return false;
  return isForCore(said) || heardAs('overheard', () => COMMANDS.some(({ hear }) => hear(sentence, said)));
}

/** The Eye's way from words to commands and answers. */
export function installEyeRouter(): void {
  installVoiceWatch();
  installSpokenSos();
  const shared = kt2();
  if (isMuteStored()) shared._eyeMuted = true;
  provide({
    getEyeSettings,
    getPilotName,
    pilotGreeting,
    ...capabilityMembers,
    eyeDiag,
    eyeVisionHook,
    eyeNavigateTo,
    eyePassiveHazardCheck,
    eyeCommand,
    isEyeCommand,
    offerHelp: () => kt2().sosTrigger && offerHelp(joinRequest('router')),
    msgCenterHandleVoice: eyeCommand,
  });
  (shared._gpsSubscribers ??= []).push(checkOneWay);
  shared.eyeListenOnce ??= (answer) => {
    console.warn('[Korvel Eye] nobody listens on this page');
    answer('');
  };
}
