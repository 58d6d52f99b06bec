import { kt2 } from '../browser/kt2.ts';

/** The shared namespace. */
export const app = kt2;

/** What a page offers under names of its own. */
export const page = () => window;
