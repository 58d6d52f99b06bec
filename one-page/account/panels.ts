/*
 * Shows the privacy, account and notification pages as a panel laid over the app, and offers them
 * to other code by name. Each opener builds a lit-html template and hands it to one shared
 * function, which puts it on the page. Templates are rendered once per opening, so a panel shows
 * the values of that moment. Clearing the local data starts from the privacy page and ends in a
 * reload.
 */
import './panels.css';
import { html, render, type TemplateResult } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { clearPhone, whatClearingTakes } from '../../browser/sign-in/clear-phone.ts';
import { safeMarkup } from '../../browser/safe-markup.ts';
import { NAME_KEY } from '../../lib/driver-profile.ts';
import { settingIsOn } from './setting-records.ts';

const PANEL = 'kt-inline-panel';
/** Long enough to read that it is done. */
const RESTART_MS = 1500;

/** Covers the page until its way back is taken. */
function showInlinePanel(_id: string, title: string, body: TemplateResult | string): void {
  // All panels share one element id, whatever `_id` says, so opening one replaces the one before.
  byId(PANEL)?.remove();
  const panel = Object.assign(document.createElement('section'), { id: PANEL, className: 'kt-overlay active' });
  // A body given as a string goes through `safeMarkup`, since lit-html would otherwise show its
  // tags as text; a template is rendered as it is.
  render(
    html`<header class="kt-page-head">
        <button class="kt-page-back-btn" data-back aria-label="Back" @click=${() => panel.remove()}>‹</button>
        <h1>${title}</h1>
      </header>
      <div class="kt-page">${typeof body === 'string' ? safeMarkup(body) : body}</div>`,
    panel,
  );
  document.body.append(panel);
}

const card = (title: string, text: string | TemplateResult) => html`<div class="kt-card"><b>${title}</b><p>${text}</p></div>`;

/**
 * Nothing is touched unless the driver confirms. The first clearing happens at once, the second
 * after 1500 ms, directly before the reload, to take what was written in between.
 */
function clearData(): void {
  if (!window.confirm(`Clear all local data? ${whatClearingTakes('your', 'you sign in')}`)) return;
  clearPhone();
  byId(PANEL)?.remove();
  kt2().hudShowToast?.('Local data cleared');
  // What the modules remember would go on showing, and some of it come back into the storage.
  setTimeout(() => {
    clearPhone();
    location.reload();
  }, RESTART_MS);
}

function openPrivacy(): void {
  showInlinePanel(
    'privacy',
    'Privacy & Data',
    html`
      <p>Korvel Tambo stores your data locally on this device. No personal data is sold or shared.</p>
      ${card('📍 Location Data', 'Used only for navigation. Not stored on servers without consent.')}
      ${card('🎙️ Voice Data', 'Commands sent to AI are transmitted securely.')}
      ${card('🗂️ Stored Locally', 'Profile name, saved places, settings, route preferences.')}
      ${card('☁️ Stored on Our Servers', "Profile, saved places, vehicles, drives, posts and messages, so you'll have them on your next phone.")}
      <button id="kt-clear-data-btn" @click=${clearData}>Clear All Local Data</button>
    `,
  );
}

function openAccount(): void {
  showInlinePanel(
    'account',
    'Account & Sync',
    html`
      ${card('Display Name', localStorage.getItem(NAME_KEY) || 'Not set')}
      ${card('Sync Status', 'Settings saved locally.')}
      ${card('App Version', 'Korvel Tambo v2 — Beta')}
    `,
  );
}

function openNotifications(): void {
  // Each switch reads its setting when the panel opens and passes a change on immediately, so
  // there is no separate step for saving.
  const row = (key: string, name: string, text: string) => html`
    <label class="kt-switch-row">
      <span>${name}<small>${text}</small></span>
      <input
        class="kt-toggle"
        type="checkbox"
        .checked=${settingIsOn(key)}
        @change=${({ target }: Event) => kt2().prefSet?.(key, (target as HTMLInputElement).checked)}
      />
    </label>
  `;
  showInlinePanel(
    'notifications',
    'Notifications',
    html`
      ${row('announce_traffic', 'Hazard Alerts', 'Nearby hazards on route')}
      ${row('speed_limit_alerts', 'Speed Limit Alerts', 'Alert when over limit: saved, not yet active')}
      ${row('voice_guidance', 'Voice Guidance', 'Spoken turn-by-turn')}
    `,
  );
}

export function installPanels(): void {
  provide({
    showInlinePanel,
    _openPrivacyPanel: openPrivacy,
    _openAccountPanel: openAccount,
    _openNotificationsPanel: openNotifications,
  });
}
