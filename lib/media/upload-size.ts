/** The largest photo or video that a report or post may carry, in bytes. */
export const LARGEST_UPLOAD = 33_000_000;

/** The body that carries it: as text it is a third larger, and a photo and words come with it. */
export const LARGEST_REPORT_BODY = 50_000_000;
