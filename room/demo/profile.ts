/*
 * Fills the profile body from the shared state in one lit-html render, so a later call updates the
 * same element in place. The totals come from sumsOfPosts, the username from state.user and the
 * rest from state.profile. It keeps nothing of its own and doesn't watch the state, so whoever
 * changes the profile must call it again.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { own } from '../../lib/own.ts';
import { sumsOfPosts } from './console.ts';
import { showScreen } from './screens.ts';
import { state } from './state.ts';
import { initialsOf, modeInWords, rowHtml } from './words.ts';

/**
 * A mode without an entry, such as friends_family, gets badge-cyan where the badge is drawn.
 */
const MODE_BADGES: Record<string, string | undefined> = { social: 'badge-korvel', work: 'badge-gold' };

export function renderProfile(): void {
  const body = byId('profile-body');
  const { profile, user } = state;
  // Without a profile the body keeps what it already shows.
  if (!body || !profile) return;
  const { winks, likes, posts } = sumsOfPosts();
  // Reads the profile's own radar fields, not state.settings: an enabled radar with 5 miles gives
  // "On · 5 mi".
  const radar = `${profile.radarEnabled ? 'On' : 'Off'} · ${profile.radarRadiusMiles} mi`;
  render(
    html`
      <div class="cover"></div>
      <span class="initials large">${initialsOf(profile.displayName)}</span>
      <h2 class="name">${profile.displayName} ${profile.badges.map((badge) => html`<span class="pill">${badge}</span> `)}</h2>
      <small>@${user?.username || 'username'}</small>
      <p>${profile.bio}</p>
      <div class="pair">
        <button class="kt-button quiet">Edit Profile</button>
        <button class="kt-button quiet" @click=${() => showScreen('wallet')}>Wallet</button>
      </div>
      <section class="card"><h2>Stats</h2>${rowHtml('Posts', posts)} ${rowHtml('Likes', likes)} ${rowHtml('Winks', winks)}</section>
      <section class="card">
        <h2>Mode</h2>
        ${rowHtml('Current', html`<span class="pill ${own(MODE_BADGES, profile.mode) ?? 'badge-cyan'}">${modeInWords(profile.mode)}</span>`)} ${rowHtml('Radar', radar)}
      </section>
    `,
    body,
  );
}
