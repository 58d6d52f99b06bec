import { html, type TemplateResult } from 'lit-html';
import { ageLabel } from '../../lib/ages.ts';

export const initialsOf = (name: string): string =>
  name
    .split(' ')
    .map((part) => [...part][0] ?? '')
    .join('')
    .slice(0, 2)
    .toUpperCase();

/** For names that may be empty. */
export const initialsOrUsual = (name: string): string => initialsOf(name) || 'K';

export const formatTimeAgo = (iso: string): string => ageLabel('demo', iso);

/** As the choice for a new post words it; the others go by their stored names. */
export const modeInWords = (mode: string): string => (mode === 'friends_family' ? 'Friends & Family' : mode);

const MARKS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
export const escapeHtml = (text: unknown): string => String(text ?? '').replace(/[&<>"']/g, (mark) => MARKS[mark]!);

export const emptyHtml = (title: string, text: string): TemplateResult => html`<div class="empty"><b>${title}</b><p>${text}</p></div>`;

/** A line of a card: what it is about, and how it stands. */
export const rowHtml = (name: string, value: unknown): TemplateResult => html`<div class="row"><span>${name}</span><b>${value}</b></div>`;
