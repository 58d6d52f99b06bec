/*
 * Takes features away from the page by deleting their properties, one removal for each name in the
 * phone's `missing` list. Unlike a value of undefined, a deleted property also fails an `in`
 * check.
 */
import type { Feature, PhoneState } from './state.ts';

const remove = (owner: object, ...names: string[]) => names.forEach((name) => Reflect.deleteProperty(owner, name));

const removals: Record<Feature, () => void> = {
  battery: () => remove(Navigator.prototype, 'getBattery'),
  camera: () => remove(Navigator.prototype, 'mediaDevices'),
  position: () => remove(Navigator.prototype, 'geolocation'),
  recogniser: () => remove(window, 'SpeechRecognition', 'webkitSpeechRecognition'),
  speech: () => remove(window, 'speechSynthesis', 'SpeechSynthesisUtterance'),
  webgl: () => {
    // Kept so that other kinds such as '2d' still reach the native method.
    const { getContext } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string, ...rest: unknown[]) {
      return kind.startsWith('webgl') ? null : Reflect.apply(getContext, this, [kind, ...rest]);
    } as typeof getContext;
  },
};

export function removeMissing({ missing }: PhoneState): void {
  for (const feature of missing) removals[feature]();
}
