/*
 * Draws the creators near the user and answers the buttons on their cards. renderRadar turns
 * state.radarProfiles into cards, whose buttons pass on the creator's id and, for a gift, the name
 * that the gift sheet shows. Winks and radar settings end in an alert and leave the state as it
 * is.
 */
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { openGiftModal } from './gift.ts';
import { showScreen } from './screens.ts';
import { type RadarProfile, state } from './state.ts';
import { emptyHtml, initialsOf } from './words.ts';

const USUAL_RADIUS = 75;

export function renderRadar(): void {
  const feed = byId('discover-feed');
  if (!feed) return;
  const { radarProfiles } = state;
  const empty = () => emptyHtml('No one nearby', 'Enable radar and expand your radius to discover creators.');
  render(radarProfiles.length > 0 ? radarProfiles.map(cardHtml) : empty(), feed);
}

/**
 * The distance is expected in miles already; the live loader converts it from metres before
 * storing it.
 */
function cardHtml({ userId, displayName, bio, distance, media }: RadarProfile) {
  // Undefined when there is no media or the first item has no gate. The test below is for null and
  // undefined, so a gate of 0 still gets its pill.
  const gate = media[0]?.gateZANTO;
  return html`
    <article class="card creator">
      <div class="portrait">${initialsOf(displayName)}</div>
      <b>${displayName}</b>
      <p>${bio}</p>
      <span class="pill">${distance} mi</span>
      ${gate == null ? nothing : html`<span class="pill gold">${gate} ZANTO</span>`}
      <footer>
        <button @click=${() => viewProfile(userId)}>Profile</button>
        <button @click=${() => sendMirzo(userId)}>Wink</button>
        <button @click=${() => openGiftModal(userId, displayName)}>Gift</button>
      </footer>
    </article>
  `;
}

/** Always the user's own, whoever is asked for. */
export const viewProfile = (_userId: string): void => showScreen('profile');
export const sendMirzo = (_userId: string): void => alert('Mirzo sent! Waiting for response...');
/**
 * A radius of 0 counts as unset too and is shown as 75, like a missing profile.
 */
export const toggleRadarSettings = (): void => alert(`Radar settings: Radius ${state.profile?.radarRadiusMiles || USUAL_RADIUS} miles`);
