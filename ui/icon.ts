import { html, type TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';

/** An icon inside a template: `icon(fuel)` after `import fuel from 'lucide-static/icons/fuel.svg?raw'`. */
export const icon = (drawing: string): TemplateResult => html`<span class="kt-icon" aria-hidden="true">${unsafeHTML(drawing)}</span>`;
