import { showFailure } from '../../ui/toast.ts';

type Texts = Record<string, string>;

interface Edited {
  vehicleId: string;
  /** The garage needn't have it. */
  isNew?: boolean;
}

export interface Edit extends Edited {
  changes: Texts;
  /** All that the form shows, for fields that the vehicle lacks. */
  shown?: Texts;
}

/** Answers what the driver has changed of a vehicle in its form since now. */
export function watchForm(form: HTMLFormElement, edited: Edited, clean = (text: string) => text): () => Edit {
  const read = (): Texts => Object.fromEntries([...new FormData(form)].map(([name, text]) => [name, clean(String(text))]));
  const before = read();
  return () => {
    const shown = read();
    const changes = Object.fromEntries(Object.entries(shown).filter(([name, text]) => text !== before[name]));
    // Its answer may get lost: who then changes a field back has changed it once more.
    for (const name of Object.keys(changes)) delete before[name];
    return { ...edited, changes, shown };
  };
}

export const sayGone = () => showFailure('Nothing was saved: this vehicle has been removed from your garage.');
