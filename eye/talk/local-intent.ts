import { hasNoReport, isAsked, isForbidden } from '../../lib/speech/spoken-meaning.ts';

interface LocalIntent {
  intent: string;
  /** It touches the camera, what others see, or where the driver goes. */
  sensitive: boolean;
  needsConfirm?: boolean;
  destination?: string;
}

const DESTINATION = /\b(?:take me to|navigate to|route to|directions to|go to|drive (?:me )?to|get me to)\s+(.{2,})/i;

/** The first that matches decides. */
const INTENTS: Array<[words: RegExp, record: LocalIntent]> = [
  [/^$/, { intent: 'empty', sensitive: false }],
  [/\b(?:what can you do|capabilities|commands|help|korvel status|eye status)\b/, { intent: 'capabilities', sensitive: false }],
  [
    /\b(?:where am i(?! (?:supposed|turning)\b)|what road(?! (?:do|should|comes)\b)|current location|gps|speed(?! (?:camera|bump)s?\b)|how fast|(?<!\b(?:am i|are we) )heading|route status|where are we)\b/,
    { intent: 'context', sensitive: false },
  ],
  [
    /\b(?:what do you see|look ahead|scan ahead|scan the road|what is ahead|what's ahead)\b/,
    { intent: 'visual_scan', sensitive: false },
  ],
  [
    /\b(?:report|record|capture|take a picture of).*\b(?:hazard|accident|crash|pothole|debris|object|construction|police|flood|danger)\b|\b(?:(?:hazard|accident|pothole|debris) ahead|object in the road)\b/s,
    { intent: 'open_hazard_capture', sensitive: true, needsConfirm: true },
  ],
  [
    /\b(?:take a picture|take a photo|capture this|record this|save this view|(?<!\b(?:speed|traffic|light) )camera)\b/,
    { intent: 'open_camera_capture', sensitive: true, needsConfirm: false },
  ],
  [
    /\b(?:create|make|publish|post).*\bpost\b|\b(?:ride|road) post\b/s,
    { intent: 'prepare_ride_post', sensitive: true, needsConfirm: true },
  ],
  [DESTINATION, { intent: 'navigate_prepare', sensitive: true, needsConfirm: true }],
  [/\b(?:remember this|keep this|save to memory|remember that)\b/, { intent: 'memory_prepare', sensitive: true, needsConfirm: true }],
  [
    /\b(?:throw that away|forget this|delete this memory|discard this)\b/,
    { intent: 'discard_prepare', sensitive: true, needsConfirm: true },
  ],
];

const CAPTURES = ['open_hazard_capture', 'open_camera_capture', 'prepare_ride_post'];

/** What a request is about, as far as the phone can tell by itself. */
export function eyeClassifyIntent(said?: string): LocalIntent {
  const text = String(said ?? '').trim();
  const lower = text.toLowerCase().replaceAll('’', "'");
  const isNotMeant = (intent: string, from: number) =>
    (CAPTURES.includes(intent) && hasNoReport(text)) || (intent === 'navigate_prepare' && (isAsked(text) || isForbidden(lower, from)));
  const found = INTENTS.find(([words, { intent }]) => {
    const heard = words.exec(lower);
    return heard && !isNotMeant(intent, heard.index);
  });
  if (!found) return { intent: 'copilot', sensitive: false };
  const destination = found[1].intent === 'navigate_prepare' ? (DESTINATION.exec(text)?.[1]?.trim() ?? '') : undefined;
  return { ...found[1], ...(destination !== undefined && { destination }) };
}
