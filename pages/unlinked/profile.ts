/*
 * Sets up the profile page through installInOrder. The storage layer heads the list, ahead of the
 * stored profile and its panels; the bottom bar comes last. Nothing is passed between the steps
 * here.
 */
import { installEyeShellBridge } from '../../account/eye-shell-bridge.ts';
import { installStoredProfile } from '../../account/stored-profile.ts';
import { installProfilePanels } from '../../account/stored-profile-panels.ts';
import { installInOrder } from '../../browser/install.ts';
import { installData } from '../../shell/data.ts';
import { installSnapshotNav } from '../../shell/snapshot-nav.ts';

installInOrder([
  ['storage layer', installData],
  ['Eye shell bridge', installEyeShellBridge],
  ['stored profile', installStoredProfile],
  ['panels', installProfilePanels],
  ['bottom bar', installSnapshotNav],
]);
