import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';
import { PROFILE_KEY } from '../../lib/driver-profile.ts';
import type { Sentence } from '../../lib/speech/sentence.ts';
import { asksAgain, asksForTurn } from '../../lib/speech/way-questions.ts';
import { latestWords, type Words } from '../voice.ts';
import { shownScreen } from './capabilities.ts';
import { storedPilotName } from './pilot.ts';
import { nextTurn } from './route-answers.ts';

interface Profile {
  displayName?: string;
  firstName?: string;
  name?: string;
}

/** The driver's name as their profile has it. */
export function profileName(): string {
  const profile = deviceStore.readJson<Profile>(PROFILE_KEY);
  return profile?.displayName || profile?.firstName || profile?.name || storedPilotName() || '';
}

/** While guided, who asks so has missed an instruction. */
const MISSED = /\b(?:repeat(?!.*\b(?:song|track|music)\b)|say (?:that|it) again|what.?s next(?=\W*$))\b/;

/** "Active route", "navigation on" */
const IS_ACTIVE = /^\W*(?:(?:my |the )?(?:active|current) (?:route|navigation|destination)|(?:route|navigation|destination) (?:active|on))\W*$/;

/** Who asks for their exit isn't told of a turn before it. */
const isTurnAsked = (asked: string, sentence: Sentence) =>
  asksForTurn(sentence) && (!/\bexit\b/.test(asked) || /\b(?:exit|ramp)\b/i.test(nextTurn()));

/** What needs no service to be answered; empty for everything else. Parts of words count, so the order does. */
export function localAnswer(asked: string, sentence: Sentence): Words {
  const has = (...texts: string[]) => texts.some((text) => asked.includes(text));
  if (asksAgain(sentence) && latestWords()) return latestWords();
  if (/\b(?:who are you|(?:what|who).*\byour name)\b/.test(asked)) return "I'm Korvel Eye.";
  if (/\bwhat.*\bmy name\b|\bwhat.*\bcall me\b/.test(asked) || has('who am i')) {
    const name = profileName();
    return name ? `Your name is ${name}.` : 'I do not have your name yet. You can set it in your profile.';
  }
  if (has('what screen', 'which page', 'which screen') || /\bwhere am i(?! (?:supposed|turning)\b)/.test(asked))
    return `You are on the ${shownScreen() ?? 'map'} screen.`;
  if (has('speed limit', 'the limit') || /\bhow fast (?:can|may|should|am i allowed)\b/.test(asked)) {
    const limit = kt2().currentRoadSpeedLimit;
    return limit ? `The speed limit here is ${limit} miles per hour.` : "I don't know the speed limit here.";
  }
  // Whether it is too fast is for whoever knows the limit, too.
  if (/\bhow fast (?:am|are)\b|\b(?:my|our|current|what) speed\b|^\W*(?:(?:what's|what is|tell me) )?(?:the )?speed\W*$/.test(asked)) {
    const mph = kt2().currentSpeedMph ?? 0;
    return mph > 0 ? `You are going ${Math.round(mph)} miles per hour.` : 'You are not moving right now.';
  }
  if (
    has('next turn', 'next maneuver') ||
    /where.*turn/.test(asked) ||
    ((MISSED.test(asked) || asksAgain(sentence) || isTurnAsked(asked, sentence)) && kt2().routeGet?.()?.active)
  )
    return nextTurn;
  // How far it is, or what lies on the route, others know.
  const isNamed = has('route', 'navigat', 'destination') && has('active', 'going', 'on');
  if (isNamed && (IS_ACTIVE.test(asked) || !sentence.clauses.some(({ act }) => act === 'wants')) && !/\b(?:how|when|what time|why|any|there)\b/.test(asked)) {
    const route = kt2().routeGet?.();
    const name = route?.active && route.destination && (route.destination.name || kt2().currentDestination);
    return name ? `Navigating to ${name}.` : 'No active route right now.';
  }
  return '';
}
