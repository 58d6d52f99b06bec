import { render, type TemplateResult } from 'lit-html';

/** The one element of a template, to be put anywhere. */
export function elementOf(template: TemplateResult): HTMLElement {
  const host = document.createElement('div');
  render(template, host);
  return host.firstElementChild as HTMLElement;
}
