/**
 * The one object through which the modules of the map side meet.
 *
 * Each folder declares the members it adds in its own `published.ts`, and the one beside this file has those that
 * the main pages and the one-page app share. All are optional: whoever calls a member looks it up at call time,
 * checks that it is there and does nothing otherwise. Where two modules set the same member, the one installed
 * later owns it.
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
