/*
 * Sets up the profile page. The way back, outbox, storage layer, runtime and device identity form
 * the base, and the bottom bar follows. The sections of the profile are then installed one after
 * another, from links and photo to preferences and contacts.
 */
import { installProfileHeader } from '../../account/profile-header.ts';
import { installProfileLinks } from '../../account/profile-links.ts';
import { installProfilePhoto } from '../../account/profile-photo.ts';
import { installProfilePreferences } from '../../account/profile-preferences.ts';
import { installProfileStats } from '../../account/profile-stats.ts';
import { installSavedPlaces } from '../../account/saved-places.ts';
import { installSyncContactsRow } from '../../account/sync-contacts-row.ts';
import { installInOrder } from '../../browser/install.ts';
import { installData } from '../../shell/data.ts';
import { installDevice } from '../../shell/device.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installRuntime } from '../../shell/runtime.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installContactsSync } from '../../social/contacts/contacts-sync.ts';

// Contact sync is installed before the row that offers it, so keep the two in this order. The
// storage layer and device identity likewise stay ahead of the profile sections, which are
// installed on top of them.
installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['storage layer', installData],
  ['runtime', installRuntime],
  ['device identity', installDevice],
  ['bottom bar', installNavRouter],
  ['profile links', installProfileLinks],
  ['profile photo', installProfilePhoto],
  ['profile header', installProfileHeader],
  ['saved places', installSavedPlaces],
  ['stats', installProfileStats],
  ['driving preferences', installProfilePreferences],
  ['contact sync', installContactsSync],
  ['contact sync row', installSyncContactsRow],
]);
