/** A contact as the phone's picker gives it. */
export interface PickedContact {
  name?: string[];
  tel?: string[];
  email?: string[];
}

interface ContactPicker {
  select(properties: Array<keyof PickedContact>, options: { multiple: boolean }): Promise<PickedContact[]>;
}

/** Few web views have one. */
export const contactPicker = () => (navigator as Navigator & { contacts?: ContactPicker }).contacts;
