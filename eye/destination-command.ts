const COMMAND = /^(?:take me to|navigate to|directions to|drive to|go to|route me to|find|search for)\s+(.+)$/is;

/** The place that a spoken command names, or null for any other sentence. */
export function ktExtractDestinationCommand(text?: string | null): string | null {
  const place = COMMAND.exec((text ?? '').trim())?.[1] ?? '';
  return place.trim().replace(/[?.!]+$/, '').trim() || null;
}
