import { ANY_HAZARD, ranked } from '../../lib/hazards/kinds.ts';
import { REPORTED } from '../../lib/hazards/table.ts';

const wholeWords = (words: string) => new RegExp(`\\b(?:${words})\\b`, 'i');
const SPOKEN = ranked((key) => REPORTED[key].voice).map(({ type, label, words }) => ({ type, label, pattern: wholeWords(words) }));

export interface HazardWords {
  type: string;
  label: string;
  tags: string[];
  /** The driver's words, else the label. */
  detail: string;
}

/** The first kind that fits is the report's type, all that fit are its tags. */
export function classifyHazardDetail(words: string): HazardWords {
  const found = SPOKEN.filter(({ pattern }) => pattern.test(words));
  const { type, label } = found[0] ?? ANY_HAZARD;
  return { type, label, tags: found.map((kind) => kind.type), detail: words.trim() || label };
}

export interface CameraIntent {
  action: 'delete' | 'save' | 'post';
  caption: string;
}

const DELETE = wholeWords('delete|discard|trash|throw it away');
const SAVE = wholeWords('save|save it|keep it|private|trip memory');
const POST = /\bpost|create\b/i;
const POST_VERBS = /\b(?:create|make|post|publish|share)\b/gi;
const POST_NOUNS = /\s*\b(?:(?:a|the)\s+)?(?:road feed post|feed post|post|video|picture|photo|this)\b/gi;

/** What to do with a capture. A word of posting beside "trash" or "save" means that it is to be seen. */
export function parseCameraIntent(words: string): CameraIntent {
  if (!POST.test(words)) {
    if (DELETE.test(words)) return { action: 'delete', caption: '' };
    if (SAVE.test(words)) return { action: 'save', caption: '' };
  }
  const caption = words.replace(POST_VERBS, '').replace(POST_NOUNS, '').replace(/^[,.\s]+/, '').replace(/\s+/g, ' ').trim();
  return { action: 'post', caption: caption || words.trim() };
}
