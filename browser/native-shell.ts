interface PermissionReply {
  contacts: string;
}

/** A contact as the phone's own address book has it. */
export interface PhoneContact {
  name?: { display?: string | null };
  phones?: Array<{ number?: string | null }>;
}

export interface ContactsPlugin {
  checkPermissions(): Promise<PermissionReply>;
  requestPermissions(): Promise<PermissionReply>;
  getContacts(options: { projection: { name: true; phones: true } }): Promise<{ contacts: PhoneContact[] }>;
}

declare global {
  interface Window {
    /** The bridge of the native shell around the web view. */
    Capacitor?: { isNativePlatform?: () => boolean; Plugins?: { Contacts?: ContactsPlugin } };
  }
}

export function isInNativeShell(): boolean {
  try {
    return window.Capacitor?.isNativePlatform?.() === true;
  } catch {
    return false;
  }
}

/** Only the native shell can list the phone's contacts. */
export const contactsPlugin = (): ContactsPlugin | undefined => window.Capacitor?.Plugins?.Contacts;
