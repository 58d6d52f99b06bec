/*
 * Renders a card for each goal in a fixed list, with a progress bar and a line that tells how far
 * the driver has come. A goal names the figure in the stats that counts towards it; one without
 * such a figure shows dashes.
 */
import './goal-cards.css';
import { html } from 'lit-html';
import { grouped } from '../lib/figures.ts';
import { type DriverStats, percentOf } from './achievements.ts';

interface Goal {
  icon: string;
  name: string;
  line: string;
  goal: number;
  unit: string;
  /** Nobody counts the others yet. */
  stat?: keyof DriverStats;
}

const GOALS: Goal[] = [
  { icon: '🏆', name: 'Road Warrior', line: 'Drive 1,000 miles', goal: 1000, unit: 'miles', stat: 'milesDriven' },
  { icon: '⭐', name: 'Safe Driver', line: '30 days no incidents', goal: 30, unit: 'days' },
  { icon: '🎯', name: 'Explorer', line: 'Visit 50 new places', goal: 50, unit: 'places' },
  { icon: '🚀', name: 'Trip Master', line: 'Record 100 trips', goal: 100, unit: 'trips', stat: 'totalTrips' },
];

const card = ({ icon, name, line, goal, unit, stat }: Goal, stats: DriverStats | null) => {
  // Null means not counted, which differs from 0: a counted figure that is missing or no number
  // becomes 0 and is shown as such.
  const value = stats && stat ? Number(stats[stat]) || 0 : null;
  const isDone = value !== null && value >= goal;
  // Rounded down, so 999.7 of 1000 miles reads as 999 and not as a goal reached but not completed.
  const reached = value === null ? '--' : grouped(Math.floor(value));
  return html`<div class="kt-card kt-goal ${isDone ? 'done' : ''}">
    <span class="kt-list-icon" aria-hidden="true">${icon}</span>
    <div class="kt-list-body">
      <strong class="kt-list-name">${name}</strong>
      <span class="kt-list-meta">${line}</span>
      <div class="kt-progress"><i style="width: ${percentOf(value ?? 0, goal)}%"></i></div>
      <span class="kt-list-meta">${isDone ? '✓ Completed' : `${reached} / ${grouped(goal)} ${unit}`}</span>
    </div>
  </div>`;
};

/** Without stats, nothing is claimed. */
export const goalCards = (stats: DriverStats | null) => GOALS.map((goal) => card(goal, stats));
