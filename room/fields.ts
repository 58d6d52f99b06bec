/** Readers for what the platform sends: it may hold anything, and a wrong kind counts as missing. */
export type Fields = Record<string, unknown>;

export const recordOf = (value: unknown): Fields => (value && typeof value === 'object' ? (value as Fields) : {});

const textOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value || '').trim() : '');

/** The first of the names that holds a value. */
export const firstText = (fields: Fields, names: string[]): string => names.map((name) => textOf(fields[name])).find(Boolean) ?? '';

export const countOf = (value: unknown): number | null => (value === undefined || value === null ? null : Number(value) || 0);
