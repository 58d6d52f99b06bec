/** What drivers call the screens and pages that they tell the Eye to open. None of them is a place to go to. */
export const SCREENS = {
  search: 'search|find|navigate|destination',
  music: 'music (?:center|player)|music|player',
  contacts: 'contacts|contact list|people',
  messages: 'messaging center|messaging|message center|messages|inbox',
  profile: 'profile|account',
  settings: 'settings|menu|preferences',
  help: 'help center|help|instructions',
  camera: 'ar drive|ar|eye view|camera view|camera',
  openDrive: 'open drive|(?:a )?free drive|explore',
  savedPlaces: 'saved places|places|saved locations|addresses',
  sync: 'sync center|sync|account sync|connected apps',
  map: 'map view|map|navigation view',
  doctor: 'app doctor',
};

const ANY = new RegExp(`^(?:(?:the|my|our) )*(?:${Object.values(SCREENS).join('|')})$|\\S (?:screen|page|tab|menu)$`, 'i');

export const isScreen = (name: string): boolean => ANY.test(name);
