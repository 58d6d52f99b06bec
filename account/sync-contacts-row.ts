import { byId } from '../browser/dom.ts';

/** The row "Sync Contacts" of the profile page: a tap looks for friends among the phone's contacts. */
export function installSyncContactsRow(): void {
  const row = byId<HTMLButtonElement>('syncContacts')!;
  const status = byId('syncContactsStatus')!;
  const say = (text: string) => void (status.textContent = text);

  row.addEventListener('click', async () => {
    const sync = window.KTContactsSync;
    if (!sync?.isPluginAvailable()) return say('Not available on this device');
    // A second tap would only send the same again.
    row.disabled = true;
    say('Syncing...');
    try {
      const { ok, error, synced, matchedUsers } = await sync.syncContacts();
      if (ok === true) say(`${synced} synced, ${matchedUsers} on Korvel Tambo`);
      else say(error === 'permission_denied' ? 'Permission denied' : 'Sync failed');
    } catch {
      say('Sync failed');
    }
    row.disabled = false;
  });
}
