import { installInOrder } from '../../browser/install.ts';
import { installAvatarPicker } from '../../drive-core/eye/avatar-picker.ts';
import { installSnapshotViews } from '../../drive-core/eye/snapshot-views.ts';
import { installMapEngine } from '../../drive-core/map/engine.ts';
import { createGpsOwner } from '../../drive-core/map/gps-owner.ts';
import { installSnapshotNav } from '../../shell/snapshot-nav.ts';

installInOrder([
  // Its Map and Eye View stay on this page, and so it listens before the bar that leads to the drive page.
  ['map and Eye view', installSnapshotViews],
  ['bottom bar', installSnapshotNav],
  ["driver's picture", installAvatarPicker],
  ['map', () => installMapEngine(createGpsOwner([]), () => null)],
]);
