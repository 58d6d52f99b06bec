/*
 * Turns a road sign's type into a short label and an SVG picture, which the map renderer uses as
 * the marker's title and content. Lookup runs in a fixed order: the drawn signs first, then the
 * types known only by an emoji, then a general hazard, so every type gets something to show. The
 * drawings are built once when the module loads and shared by all markers of a type. That works
 * because a lit-html template result only describes markup, and each render into another element
 * makes its own nodes.
 */
import { html, type TemplateResult } from 'lit-html';
import { own } from '../../lib/own.ts';

/** Shapes stand in whole svg elements, since a template inside one would make them HTML. */
const SIGNS: Record<string, { label: string; art: TemplateResult }> = {
  stop: {
    label: 'Stop sign',
    art: html`<svg width="34" height="34" viewBox="0 0 34 34"><path d="M11 2h12l9 9v12l-9 9H11l-9-9V11z" fill="#c8102e" stroke="#fff" stroke-width="3" /><text x="17" y="21" text-anchor="middle" fill="#fff" font-family="sans-serif" font-weight="800" font-size="9.5">STOP</text></svg>`,
  },
  traffic_signals: {
    label: 'Traffic light',
    art: html`<svg width="20" height="32" viewBox="0 0 20 32"><rect x="1.5" y="1.5" width="17" height="29" rx="5" fill="#111" stroke="#fff" stroke-width="2" /><circle cx="10" cy="8" r="3.6" fill="#ff3b30" /><circle cx="10" cy="16" r="3.6" fill="#ffcc00" /><circle cx="10" cy="24" r="3.6" fill="#34c759" /></svg>`,
  },
  yield: {
    label: 'Yield',
    art: html`<svg width="28" height="26" viewBox="0 0 28 26"><path d="M2.5 2.5h23L14 23.5z" fill="#fff" stroke="#c8102e" stroke-width="3.5" stroke-linejoin="round" /><text x="14" y="10" text-anchor="middle" fill="#c8102e" font-family="sans-serif" font-weight="800" font-size="5.4">YIELD</text></svg>`,
  },
  crossing: {
    label: 'Crossing',
    art: html`<svg width="22" height="22" viewBox="0 0 22 22"><rect x="1" y="1" width="20" height="20" rx="5" fill="#ffd60a" stroke="#222" stroke-width="1.5" /><text x="11" y="16" text-anchor="middle" font-size="13">🚶</text></svg>`,
  },
  level_crossing: {
    label: 'Railroad crossing',
    art: html`<svg width="34" height="34" viewBox="0 0 34 34"><circle cx="17" cy="17" r="15" fill="#0b1b3b" stroke="#fff" stroke-width="2.5" /><text x="17" y="17" text-anchor="middle" fill="#fff" font-family="sans-serif" font-weight="800" font-size="12">RR</text><text x="17" y="25" text-anchor="middle" fill="#ffd60a" font-family="sans-serif" font-weight="800" font-size="7">XING</text></svg>`,
  },
  do_not_enter: {
    label: 'Do not enter',
    art: html`<svg width="34" height="34" viewBox="0 0 34 34"><circle cx="17" cy="17" r="15" fill="#c8102e" stroke="#fff" stroke-width="2.5" /><rect x="8" y="14" width="18" height="6" fill="#fff" /></svg>`,
  },
  one_way: {
    label: 'One way',
    art: html`<svg width="40" height="22" viewBox="0 0 40 22"><rect x="1" y="1" width="38" height="20" rx="4" fill="#111" stroke="#fff" stroke-width="2" /><text x="20" y="14" text-anchor="middle" fill="#fff" font-family="sans-serif" font-weight="800" font-size="7.4">ONE WAY</text></svg>`,
  },
  school_zone: {
    label: 'School zone',
    art: html`<svg width="36" height="36" viewBox="0 0 36 36"><path d="M18 2l15 13v19H3V15z" fill="#c6f135" stroke="#222" stroke-width="2" stroke-linejoin="round" /><text x="18" y="27" text-anchor="middle" fill="#222" font-family="sans-serif" font-weight="800" font-size="7">SCHOOL</text></svg>`,
  },
  traffic_calming: {
    label: 'Traffic calming',
    art: html`<svg width="30" height="30" viewBox="0 0 30 30"><circle cx="15" cy="15" r="13" fill="#ff9500" stroke="#fff" stroke-width="2.5" /><text x="15" y="21" text-anchor="middle" font-size="15">⚡</text></svg>`,
  },
  speed_camera: {
    label: 'Speed camera',
    art: html`<svg width="30" height="30" viewBox="0 0 30 30"><rect x="2" y="8" width="19" height="15" rx="3" fill="#0b1b3b" stroke="#fff" stroke-width="2" /><circle cx="11" cy="15.5" r="4" fill="none" stroke="#7dd3fc" stroke-width="2.5" /><path d="M21 13l7-5v15l-7-5z" fill="#0b1b3b" stroke="#fff" stroke-width="2" /></svg>`,
  },
};

/** Drivers confirm more kinds than there are drawings. */
const OTHERS: Record<string, { label: string; emoji: string }> = {
  roundabout: { label: 'Roundabout', emoji: '🔄' },
  toll_booth: { label: 'Toll booth', emoji: '💵' },
};
/**
 * The last resort for a type that neither table lists: a type such as "pothole" is shown as ⚠️ and
 * titled "Hazard", so callers need no branch for a missing sign.
 */
const ANYTHING = { label: 'Hazard', emoji: '⚠️' };

/**
 * Builds a round badge for a type without a drawing, in the same shape as a table entry, so
 * callers can't tell the two apart. For "toll_booth" it gives the label "Toll booth" and 💵 on a
 * dark circle.
 */
function badgeFor(type: string): (typeof SIGNS)[string] {
  const { label, emoji } = own(OTHERS, type) ?? ANYTHING;
  // The emoji is bound as plain text, not as a nested template, so it may stand inside the svg
  // without being parsed as HTML.
  return {
    label,
    art: html`<svg width="34" height="34" viewBox="0 0 34 34"><circle cx="17" cy="17" r="15" fill="#0b1b3b" stroke="#fff" stroke-width="2.5" /><text x="17" y="23" text-anchor="middle" font-size="17">${emoji}</text></svg>`,
  };
}

/**
 * A drawing wins over a badge: "stop" returns its table entry as it is, while "roundabout" has
 * none and gets a badge, made anew on each call.
 */
export const signFor = (type: string) => own(SIGNS, type) ?? badgeFor(type);
