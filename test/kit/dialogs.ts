import type { Page } from 'playwright-core';

type Answer = boolean | string;

export interface Dialogs {
  /** Every text shown so far, oldest first. */
  texts: string[];
  /** The answers to the next questions, in order: true for OK, false for Cancel, or a text. */
  answer(...answers: Answer[]): void;
}

/** Answers dialogs as scripted. An alert needs no answer; a question without one is cancelled. */
export function answerDialogs(page: Page): Dialogs {
  const texts: string[] = [];
  const answers: Answer[] = [];
  page.on('dialog', async (dialog) => {
    texts.push(dialog.message());
    const answer = dialog.type() === 'alert' || (answers.shift() ?? false);
    if (answer === false) await dialog.dismiss();
    else await dialog.accept(answer === true ? undefined : answer);
  });
  return { texts, answer: (...more) => void answers.push(...more) };
}
