type MarkName = { [K in keyof Window]-?: [Window[K]] extends [true | undefined] ? ([true] extends [Window[K]] ? K : never) : never }[keyof Window];

/** Tells from outside which rules a page runs. Each module names its own marks; the app itself reads none of them. */
export function markPage(...names: MarkName[]): void {
  for (const name of names) window[name] = true;
}
