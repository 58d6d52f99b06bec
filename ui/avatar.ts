import './avatar.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { mediaAddress } from '../lib/media/media-address.ts';

/** A disc with a driver's picture, or the first letter of the name until it is there. */
export function avatar(name: string, picture?: unknown): TemplateResult {
  const initial = ([...name.trim()][0] ?? '?').toUpperCase();
  const address = mediaAddress(picture);
  const photo = address ? html`<img src=${address} alt="" loading="lazy" decoding="async" />` : nothing;
  return html`<span class="kt-avatar" aria-hidden="true">${initial}${photo}</span>`;
}
