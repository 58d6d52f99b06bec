import type { KT2 } from '../../browser/kt2.ts';

/** Of a record as much as a test needs, and of a function's answer, too. */
type Some<T> = T extends (...given: infer Given) => infer Answer
  ? { answer(...given: Given): Some<Awaited<Answer>> | Promise<Some<Awaited<Answer>>> | void }['answer']
  : T extends Array<infer Item>
    ? Array<Some<Item>>
    : T extends object
      ? { [Name in keyof T]?: Some<T[Name]> }
      : T;

/** What a test's page has of `KT2`. A name that the app has given up is refused, so no test goes on without the app. */
export const madeUp = (members: Some<KT2>): KT2 => members as KT2;
