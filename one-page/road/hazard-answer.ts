const REFUSALS = /\b(dismiss|cancel|no|nope|never ?mind|stop|abort|don't|do not)\b/;
const AGREEMENTS = /\b(confirm|yes|report|submit|do it|report it|go ahead|yep|yeah)\b/;

/** Whether a driver wants a report sent. Who says no says what not to do as well: "No, don't report it". */
export function hazardAnswer(heard: string): 'confirm' | 'dismiss' | null {
  const words = heard.toLowerCase().replaceAll('’', "'");
  if (REFUSALS.test(words)) return 'dismiss';
  return AGREEMENTS.test(words) ? 'confirm' : null;
}

/** A driver who is asked what they see has thought better of it. */
export const isNothing = (heard: string) =>
  /^\W*(?:korvel\W+)?(?:(?:no|nope|nothing|cancel|never ?mind|stop|dismiss|forget)(?: (?:it|that|thanks))?\b\W*)+$/i.test(heard);
