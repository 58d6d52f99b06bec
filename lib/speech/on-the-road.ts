import { phrases, without } from './phrases.ts';

const PLACE = phrases('{onward}', '{beside} {the}* {roadpart}', '{beside} {the}* {roadpart} {roadpart}', '{roadpart}');

/** Whether the rest of a clause only tells where on the road something is. */
export const isOnTheRoad = (rest: string): boolean => !without(rest.trim(), PLACE);
