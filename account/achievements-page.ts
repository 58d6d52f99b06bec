/*
 * Draws the goal cards without stats at once, then again with each usable answer from the stats
 * service, which is asked at the start and whenever `whenBack` fires.
 */
import { render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { deviceStore } from '../browser/storage.ts';
import { whenBack } from '../browser/page/when-back.ts';
import { SHARED_PROFILE_KEY } from '../lib/driver-profile.ts';
import type { DriverStats } from './achievements.ts';
import { goalCards } from './goal-cards.ts';
import { pictureInStyle } from './picture-in-style.ts';
import { askStats } from './stats-service.ts';

const renderGoals = (stats: DriverStats | null) => render(goalCards(stats), byId('goals')!);

export function installAchievements(): void {
  const picture = pictureInStyle(deviceStore.readJson<{ avatar?: unknown }>(SHARED_PROFILE_KEY)?.avatar);
  if (picture) document.documentElement.style.setProperty('--avatar', picture);
  renderGoals(null);
  void load();
  whenBack(() => void load());
}

async function load(): Promise<void> {
  const deviceId = storedDeviceId();
  const reply = deviceId ? await askStats(deviceId).catch(() => null) : null;
  // A missing device id and a failed request both arrive here as null, and the cards then stay as
  // they were last drawn.
  if (reply?.ok && reply.stats) renderGoals(reply.stats);
}
