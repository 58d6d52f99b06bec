/**
 * The largest photo or video that a report or post may carry, in bytes. It travels as text, a third larger, in a body
 * of at most 64 MB.
 */
export const LARGEST_UPLOAD = 45_000_000;
