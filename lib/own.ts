/**
 * What a table has under a name that comes from outside: a driver, a phone, a service. Plain brackets would also find what
 * every object has, such as "constructor".
 */
export const own = <T extends object>(table: T | undefined, name: string): T[keyof T] | undefined =>
  table && Object.hasOwn(table, name) ? table[name as keyof T] : undefined;
