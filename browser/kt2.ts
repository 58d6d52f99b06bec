/**
 * The one object through which the modules of the map side meet.
 *
 * The folder that adds a member declares it, in its `published.ts` or beside the code; those that the main pages and
 * the one-page app both have stand beside this file. Modules that both apps load may ask for what only one of them has,
 * so each app's `tsconfig.json` joins the other's declarations, but for the names that mean another thing there.
 *
 * All are optional: whoever calls a member looks it up at call time, checks that it is there and does nothing
 * otherwise. Where two modules set the same member, the one installed later owns it.
 */
// Filled by declaration merging.
// eslint-disable-next-line typescript/no-empty-interface
export interface KT2 {}

declare global {
  interface Window {
    KT2?: KT2;
  }
}

/** The shared namespace, created by whoever needs it first. */
export function kt2(): KT2 {
  return (window.KT2 ??= {});
}

/** Adds members to it. Names that no folder declares are refused, which `Object.assign` wouldn't notice. */
export function provide(members: KT2): void {
  Object.assign(kt2(), members);
}
