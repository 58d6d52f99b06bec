/** Events of the phone's own objects, which answer to `on…` handlers and listeners alike. */
export class Source extends EventTarget {
  tell(type: string, detail: object = {}): void {
    const event = Object.assign(new Event(type), detail);
    const handler = (this as Record<string, unknown>)[`on${type}`];
    if (typeof handler === 'function') handler.call(this, event);
    this.dispatchEvent(event);
  }
}
