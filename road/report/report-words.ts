import { ANY_HAZARD, SPOKEN_HAZARDS } from '../../lib/hazard-registry.ts';

const wholeWords = (words: string[]) => new RegExp(`\\b(?:${words.join('|')})\\b`, 'i');

export interface HazardWords {
  type: string;
  label: string;
  tags: string[];
  /** The driver's words, else the label. */
  detail: string;
}

export function classifyHazardDetail(words: string): HazardWords {
  const found = SPOKEN_HAZARDS.filter(([, , list]) => wholeWords(list).test(words));
  const [type, label] = found[0] ?? ANY_HAZARD;
  return { type, label, tags: found.map(([key]) => key), detail: words.trim() || label };
}

export interface CameraIntent {
  action: 'delete' | 'save' | 'post';
  caption: string;
}

const DELETE = wholeWords(['delete', 'discard', 'trash', 'throw it away']);
const SAVE = wholeWords(['save', 'save it', 'keep it', 'private', 'trip memory']);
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
