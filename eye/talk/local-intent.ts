import { HAZARD_KEYS, namesOf } from '../../lib/hazards/kinds.ts';
import { findWhole, readSentence, type Sentence } from '../../lib/speech/sentence.ts';
import { sightingIn } from '../../lib/speech/sightings.ts';

export interface LocalIntent {
  intent: string;
  /** It touches the camera, what others see, or where the driver goes. */
  sensitive: boolean;
  needsConfirm?: boolean;
  destination?: string;
}

type Meant = (sentence: Sentence, said: string) => boolean;

/** Answers are for everybody who has one of the words. */
const holds =
  (words: RegExp): Meant =>
  (_, said) =>
    words.test(said);
/** What is done has to be wanted, in these words. */
const wants =
  (words: RegExp): Meant =>
  ({ clauses }) =>
    clauses.some(({ act, words: said }) => act === 'wants' && findWhole(said, words));

/** "Help with this", "how can you help me": neither who is in need nor who gives thanks wants to know what the Eye can do. */
const asksForHelp = ({ clauses }: Sentence) =>
  clauses.some(({ act, words }) => (act === 'wants' && /^help\b/i.test(words)) || (act === 'asks' && /^help\b|\byou\b.*\bhelp\b/i.test(words)));

/** Whatever drivers can be warned of can be reported, and whatever else lies on a road. */
const HAZARDS = HAZARD_KEYS.flatMap((key) => Object.values(namesOf(key)).flat()).join('|');
const ON_ROAD = '(?:in|on|across|off|along|blocking) (?:(?:the|our|my|this) )?(?:\\w+ )?(?:road|street|highway|freeway|lane|shoulder|bridge|ramp|exit|intersection)';
const REPORT = new RegExp(
  `^(?:report\\b.*\\b(?:${HAZARDS}|${ON_ROAD})|(?:report|record|capture|take a picture of)\\b.*\\b(?:hazard|accident|crash|pothole|debris|object|construction|police|flood|danger))s?\\b.*$`,
  'i',
);
const AHEAD = /(?:(?:hazard|accident|pothole|debris) ahead|object in the road)\b/i;

/** The first that is meant decides. */
const INTENTS: Array<[isMeant: Meant, record: LocalIntent]> = [
  [holds(/^$/), { intent: 'empty', sensitive: false }],
  [
    (sentence, said) => holds(/\b(?:what can you do|capabilities|commands|korvel status|eye status)\b/)(sentence, said) || asksForHelp(sentence),
    { intent: 'capabilities', sensitive: false },
  ],
  [
    holds(
      /\b(?:where am i(?! (?:supposed|turning)\b)|what road(?! (?:do|should|comes)\b)|current location|gps|speed(?! (?:camera|bump)s?\b)|how fast|(?<!\b(?:am i|are we) )heading|route status|where are we)\b/,
    ),
    { intent: 'context', sensitive: false },
  ],
  [
    holds(/\b(?:what do you see|look ahead|scan ahead|scan the road|what is ahead|what's ahead)\b/),
    { intent: 'visual_scan', sensitive: false },
  ],
  [
    (sentence, said) => wants(REPORT)(sentence, said) || sightingIn(sentence, AHEAD) !== null,
    { intent: 'open_hazard_capture', sensitive: true, needsConfirm: true },
  ],
  [
    wants(/\b(?:take a (?:picture|photo)(?: of (?:this|that|it|the road))?|capture this|record this|save this view|camera)\b/i),
    { intent: 'open_camera_capture', sensitive: true, needsConfirm: false },
  ],
  [
    wants(/\b(?:(?:create|make|publish|post)\b.*\bpost|(?:ride|road) post)\b/i),
    { intent: 'prepare_ride_post', sensitive: true, needsConfirm: true },
  ],
  [({ route }) => route !== null, { intent: 'navigate_prepare', sensitive: true, needsConfirm: true }],
  [
    wants(/\b(?:remember this|keep this|save to memory|remember that)\b/i),
    { intent: 'memory_prepare', sensitive: true, needsConfirm: true },
  ],
  [
    wants(/\b(?:throw that away|forget this|delete this memory|discard this)\b/i),
    { intent: 'discard_prepare', sensitive: true, needsConfirm: true },
  ],
];

/** What a request is about, as far as the phone can tell by itself. */
export function eyeClassifyIntent(said?: string): LocalIntent {
  const text = String(said ?? '').trim();
  const sentence = readSentence(text);
  const lower = text.toLowerCase().replaceAll('’', "'");
  const found = INTENTS.find(([isMeant]) => isMeant(sentence, lower))?.[1];
  if (!found) return { intent: 'copilot', sensitive: false };
  return { ...found, ...(found.intent === 'navigate_prepare' && { destination: sentence.route!.name }) };
}
