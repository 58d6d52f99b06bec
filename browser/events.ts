/**
 * Window events between modules. Each folder declares its own in `published.ts`:
 * `declare global { interface WindowEventMap { 'kt:gps': CustomEvent<GpsFix> } }`
 */
type Detail<K extends keyof WindowEventMap> = WindowEventMap[K] extends CustomEvent<infer D> ? D : never;

export function announce<K extends keyof WindowEventMap>(name: K, detail: Detail<K>): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}
