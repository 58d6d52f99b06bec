/*
 * Draws the creator's dashboard from the shared state: totals over the posts, AMA prices and
 * sessions. Nothing is remembered between calls, so it has to be called again once the state has
 * changed.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { localDate } from '../../lib/figures.ts';
import { type RoomSession, state } from './state.ts';
import { rowHtml } from './words.ts';

/**
 * Reaching it is enough: 50 winks show Legacy, while 48 show "48/50 Winks".
 */
const LEGACY_WINKS = 50;

/**
 * Adds up the posts at the moment of the call; the four demo posts give 48 winks and 158 likes, an
 * empty list gives zeros.
 */
export function sumsOfPosts() {
  const sum = (count: 'winks' | 'likes') => state.posts.reduce((total, post) => total + post[count], 0);
  return { winks: sum('winks'), likes: sum('likes'), posts: state.posts.length };
}

/** The creator's dashboard. */
export function renderConsole(): void {
  const body = byId('console-body');
  if (!body) return;
  const { winks, likes, posts } = sumsOfPosts();
  // Prices are strings. A missing profile or an empty price falls back to 100, 300 or 500 below,
  // but "0" is a filled string and is shown as 0.
  const { amaTextPriceZantoAtomic: text, amaAudioPriceZantoAtomic: audio, amaVideoPriceZantoAtomic: video } = state.profile ?? {};
  render(
    html`
      <div class="headline"><b>${winks}</b><span>Total Winks Received</span><small>${likes} Likes · ${posts} Posts</small></div>
      <section class="card">
        <h2>Creator Status</h2>
        ${rowHtml('Graduation', winks >= LEGACY_WINKS ? html`<span class="good">Legacy</span>` : `${winks}/${LEGACY_WINKS} Winks`)}
        ${rowHtml('Revenue Split', '85% Creator / 15% Platform')} ${rowHtml('Settlement', 'Weekly batch')}
      </section>
      <section class="card">
        <h2>AMA Pricing</h2>
        ${rowHtml('Text', `${text || 100} ZANTO`)} ${rowHtml('Audio', `${audio || 300} ZANTO`)} ${rowHtml('Video', `${video || 500} ZANTO`)}
      </section>
      <section class="card">
        <h2>Active Sessions</h2>
        ${state.sessions.length > 0 ? state.sessions.map(sessionHtml) : html`<p>No active sessions</p>`}
      </section>
    `,
    body,
  );
}

/**
 * Here state is the session's own and hides the imported one. It doubles as a class name, so a new
 * value also needs its styling.
 */
const sessionHtml = ({ state, media, pricing, scheduledFor }: RoomSession) => html`
  <div class="session">
    <span class="session-state ${state}">${state}</span>
    <span>${media.kind} · ${pricing.amount} ${pricing.currency}</span>
    <small>${localDate(scheduledFor, { weekday: 'long', hour: 'numeric', minute: '2-digit' })}</small>
  </div>
`;
