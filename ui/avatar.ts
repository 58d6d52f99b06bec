import './avatar.css';
import { html, type TemplateResult } from 'lit-html';

/** A disc with a driver's picture, or else the first letter of the name. */
export const avatar = (name: string, picture = ''): TemplateResult =>
  html`<span class="kt-avatar" aria-hidden="true">${picture ? html`<img src=${picture} alt="" loading="lazy" />` : ([...name.trim()][0] ?? '?').toUpperCase()}</span>`;
