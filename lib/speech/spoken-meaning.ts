import { withoutWakeWords } from './wake-words.ts';

const OPENING = /^(?:\W+|(?:hey|hi|hello|ok|okay|so|and|well|no|yes|yeah)\b)+/;
const ASKING =
  /^(?:(?:is|are|was|were|does|did|has|have|could|would|should)(?:n't)?|am|do(?! (?:not|me)\b)|can|will|how|what|where|when|why|which|who|any|anything|anybody|anyone|tell me)\b|\b(?:if|whether) there\b|\?$/;
/** In the words of a question, but it wants something done. */
const WISH =
  /^(?:(?:can|could|would|will) you (?!see|tell|hear|know|say|describe|explain|look|check)|why (?:don't|not) (?:you|we)\b|(?:(?:can|could) (?:we|i) |let's |help me )?(?:report|record|capture|mark|take|make|create|post|publish|go|drive|get|navigate|route|play|hear|find|open|start|stop|end|cancel|pause|skip|switch|turn o(?:n|ff))\b)/;

const DENIAL =
  /\b(?:don't|do not|never) (?:report|record|capture|mark|take|make|create|post|publish|add|save)\b|\b(?:(?:there(?:'s| is| are| was| were)|i see|i saw) no|there (?:isn't|aren't|wasn't|weren't) any)\b|\b(?:is|are|was|were|been) (?:all )?(?:gone|cleared)\b/;

/** Whoever asks for something on the road knows no more of it than the Eye does, and has nothing to report. */
export function isQuestion(said: string): boolean {
  const text = withoutWakeWords(said).replaceAll('’', "'").replace(OPENING, '').replace(/\s+/g, ' ');
  return ASKING.test(text) && !WISH.test(text);
}

/** Who isn't sure of it hasn't been stopped; who asks whether they are being pulled over has. */
export const asksWhoFollows = (said: string) => /\bbehind\b/i.test(said) && isQuestion(said);

/** Some write a question mark behind a wish, too. */
export const isAsked = (said: string) => isQuestion(said.replace(/[\s?]+$/, ''));

/** "Don't stop the route" has the words of a command, which begin there. */
export const isForbidden = (text: string, from: number) => /(?<!\bwhy )\b(?:don't|do not|never|can't|cannot|couldn't) (?:ever |just |(?:want|have|need) (?:you )?to )?$/.test(text.slice(0, from).toLowerCase().replaceAll('’', "'"));

/** "Is there an accident?", "there is no accident", "don't report it": the words of a report, and nothing to report. */
export const hasNoReport = (said: string) => isQuestion(said) || DENIAL.test(said.toLowerCase().replaceAll('’', "'"));

/** The place of which a driver asks how far it is, or how long it takes there; null when they mean their own way. */
export function farPlace(question: string): string | null {
  const asked = question.toLowerCase().replace(/[^\w\s&']/g, ' ').replace(/\s+/g, ' ').trim();
  // Nobody drives to home.
  if (/\bhow (?:far|long|many (?:miles|minutes))\b.* home$/.test(asked)) return 'home';
  const [, there, named] =
    /\bhow (?:far|long|many (?:miles|minutes))\b.*?\b(?:to|until|till) (?:(?:get|drive|go|reach) (?:to )?)?(.+)$|\bhow far (?:away )?(?:is|are) (.+)$/.exec(asked) ?? [];
  const name = (there ?? named ?? '').replace(/^(?:(?:the|my|our|an?|nearest|closest|next) )+/, '').replace(/ (?:from here|away|now)$/, '');
  return !name || /^(?:it|that|we|i|get|go|drive|there|here|away|destination|next|turn|exit|end|route|arriv\w*)\b/.test(name) ? null : name;
}

/** Said of an accident or an emergency of one's own, not of one that was seen. */
export const NEEDS_HELP =
  /\b(?:i|we)(?:'ve| have)?(?: just)? (?:(?:had|been in|got in|got into) an? (?:bad )?(?:accident|crash|wreck|collision)|crashed)\b|\b(?:hit|crashed into|ran into|rear[- ]ended) (?:me|us)\b|\b(?:hurt|bleeding|ambulance|heart attack|chest pain|can't breathe|don't feel (?:well|good)|feel(?:ing)? (?:sick|faint|dizzy))\b|\b(?:someone|somebody) is following (?:me|us)\b|\b(?:i'm|i am|we're|we are) not (?:ok|okay|all ?right)\b(?! with\b)|\b(?:i|we) need (?:the )?police\b|\bcall (?:911|112|the police)\b/i;

/** Of the maneuver ahead, in lower case. */
export const TURN_QUESTION =
  /^(?!.*\bmiss).*\b(?:where|when|what|which|how far|how long|next|my|do i|should i)\b.*\b(?:turn|exit|maneuver)\b(?! (?:off|on|up|down|around|signal)\b)|\bwhat do (?:i|we) do (?:now|next)\b|\b(?:which|what) (?:road|street|way) (?:do|should) (?:i|we) (?:take|go)\b/;
export const asksForTurn = (said: string) => TURN_QUESTION.test(withoutWakeWords(said).replaceAll('’', "'"));

/** Drivers look at the road in the middle of a sentence, and the engine takes that for its end. */
export const isUnfinished = (said: string) =>
  /\b(?:take me|go|navigate|drive(?: me)?|directions|route|get me)(?: back)? to(?: (?:the|an?|my))?(?: nearest| closest)?$|^(?:find|search for|report)(?: me)?(?: (?:the|an?))?(?: nearest| closest)?$/i.test(said);

const NEW_SENTENCE = /^\W*(?:(?:take|get|bring|drive) me|go home|help me|i need|call (?:911|112|the police)|sos|mayday)\b/i;
/** The second half of a sentence with its first, unless the driver has begun anew. */
export const continued = (begun: string, words: string) => (NEW_SENTENCE.test(words) ? words : `${begun} ${words}`.trim());

/** "Go to your local dealer": a radio sends its listeners somewhere, and no driver speaks so to the Eye. */
export const isAdvertised = (said: string) => /\b(?:go to|visit|find|search)\b.*(?:\byour\b|(?:\.|\bdot )com\b)/i.test(said);
