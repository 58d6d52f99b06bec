/** The words of a text, without the case and accents in which services and drivers differ. */
export const bareWords = (text: string): string[] =>
  text.toUpperCase().normalize('NFKD').replace(/\p{M}/gu, '').match(/[\p{L}\p{N}]+/gu) ?? [];
