/*
 * Fills the profile page's figures, level, achievements and token card from the backend. One load
 * runs when the page is ready and again when the driver comes back, starting three independent
 * requests, so that a failure in one leaves the others' parts alone. Driver figures and
 * achievements both come from the stats request, tokens from the balance request. Only the last
 * achievements are remembered between loads; the other parts live in the page's elements.
 */
import './profile-stats.css';
import { html, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { whenReady } from '../browser/page/ready.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { whenBack } from '../browser/page/when-back.ts';
import { counted, grouped } from '../lib/figures.ts';
import { ACHIEVEMENTS, type DriverStats, percentOf, progressOf } from './achievements.ts';
import { askBalance, askStats } from './stats-service.ts';

/**
 * Any field may be missing, so the figures are turned into numbers with 0 as the fallback before
 * they are shown.
 */
interface TokenReply {
  ok?: boolean;
  balance?: number;
  todayEarned?: number;
  lifetimeEarned?: number;
}

/** Each of the page's loads fills its own elements, in whatever order the answers come. */
export function installProfileStats(): void {
  const load = () => {
    const deviceId = storedDeviceId();
    if (deviceId) {
      void loadAchievements(deviceId);
      void loadStats(deviceId);
    }
    // Stands outside the check because it looks up the device id by itself, and may get one from
    // `KTDevice` where none is stored.
    void loadProfileTokens();
  };
  whenReady(load);
  whenBack(load);
}

async function loadStats(deviceId: string): Promise<void> {
  try {
    const { ok, stats } = await askStats(deviceId);
    // A refused or empty reply leaves the figures as they are and doesn't reset them to zero.
    if (!ok || !stats) return;
    showStats(stats);
    showLevel(stats);
  } catch (error) {
    console.warn('[KT] loadStats', error);
  }
}

/** Throws at a figure that is none, and leaves the rest of the page's placeholders as they are. */
const oneDecimal = (value: number | undefined, otherwise: string) => (value ? value.toFixed(1) : otherwise);

function showStats({ milesDriven, totalTrips, totalHours, driverRating, hazardReports = 0 }: DriverStats): void {
  show('statMiles', oneDecimal(milesDriven, '0'));
  show('statTrips', totalTrips || '0');
  show('statHours', oneDecimal(totalHours, '0'));
  show('statRating', oneDecimal(driverRating, '0.0'));
  // The caption is found by its place right after the rating, so the markup must keep the two
  // together. Without reports it keeps its own text.
  const label = byId('statRating')?.nextElementSibling;
  if (label && hazardReports > 0) label.textContent = `Rating · ${counted(hazardReports, 'Report')}`;
}

/**
 * Every field has a fallback: an empty record reads LEVEL 1, 0 / 1000 XP and Bronze. A target of 0
 * also becomes 1000.
 */
function showLevel({ driverLevel, xpCurrent, xpTarget, tierName }: DriverStats): void {
  const level = driverLevel || 1;
  const current = xpCurrent || 0;
  const target = xpTarget || 1000;
  const percent = `${percentOf(current, target)}%`;
  show('profileLevel', `LEVEL ${level}`);
  show('xpText', `${current} / ${target} XP`);
  show('xpPct', percent);
  const bar = byId('xpFill');
  if (bar) bar.style.width = percent;
  show('profileTier', tierName || 'Bronze');
  show('profileRankSub', `Level ${level} Driver`);
}

/** As last told. */
let reached: DriverStats = {};

async function loadAchievements(deviceId: string): Promise<void> {
  const grid = byId('achieveGrid');
  if (!grid) return;
  try {
    const { ok, stats } = await askStats(deviceId);
    // A reply without stats still draws the grid, from the last known ones, or from the empty
    // record on a first load. A request that throws draws nothing.
    if (ok && stats) reached = stats;
    render(achievementCards(reached), grid);
  } catch {
    // The grid stays as it was.
  }
}

const achievementCards = (stats: DriverStats) =>
  ACHIEVEMENTS.map((achievement) => {
    const { value, percent } = progressOf(achievement, stats);
    // The tile counts as done at exactly 100, so this relies on `progressOf` reporting that figure
    // for a reached goal.
    return html`<div class="kt-tile kt-achievement ${percent === 100 ? 'done' : ''}">
      <span class="kt-achievement-icon" aria-hidden="true">${achievement.icon}</span>
      <strong>${achievement.label}</strong>
      ${value} / ${achievement.goal}
      <div class="kt-progress"><i style="width: ${percent}%"></i></div>
    </div>`;
  });

async function loadProfileTokens(): Promise<void> {
  // The id from `KTDevice` wins when that object exists, and the stored one isn't tried after it.
  const deviceId = window.KTDevice ? window.KTDevice.getDeviceId() : storedDeviceId();
  if (!deviceId) return;
  try {
    const reply = await askBalance<TokenReply>('tokens', deviceId);
    if (!reply.ok) return;
    show('profileTokenBalance', grouped(Number(reply.balance) || 0));
    show('profileTokenToday', `+${grouped(Number(reply.todayEarned) || 0)}`);
    show('profileTokenLifetime', grouped(Number(reply.lifetimeEarned) || 0));
  } catch {
    // The card keeps its dashes.
  }
}

/**
 * Skips an element that the page doesn't have, so one missing figure can't stop those after it.
 */
function show(id: string, text: string | number): void {
  const element = byId(id);
  if (element) element.textContent = String(text);
}
