import { html, nothing, render, type TemplateResult } from 'lit-html';
import { freshAddress } from '../../browser/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { inWords } from '../../browser/requests.ts';
import { bearer, findOnDevice } from '../session.ts';
import { VIDEO_ENDINGS } from '../video-endings.ts';
import { webAddress } from '../web-address.ts';

/** Posts and profiles come as the platform sends them, so any field may be anything. */
type Fields = Record<string, unknown>;

const MODE_LABEL: Record<string, string | undefined> = { social: 'Social', friends: 'Friends', work: 'Work' };

const fieldsOf = (value: unknown): Fields => (value && typeof value === 'object' ? (value as Fields) : {});
const first = (...values: unknown[]): string => values.map((value) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')).find(Boolean) ?? '';
const firstAddress = (...values: unknown[]): string => webAddress(first(...values));

function normalizeMode(mode: unknown): string {
  const plain = first(mode).toLowerCase();
  const known = plain === 'friends_family' ? 'friends' : plain;
  return MODE_LABEL[known] ? known : 'social';
}

/** One creator's channel in one mode: their media, and what they have posted or reshared. */
export function installChannel(): void {
  byId('backBtn')!.addEventListener('click', () => {
    if (history.length > 1) history.back();
    else location.href = freshAddress('/feed');
  });
  const params = new URLSearchParams(location.search);
  const userId = params.get('userId')?.trim();
  const say = (text: string) => void render(emptyHtml(text), byId('channelFeed')!);
  render(emptyHtml('Loading creator media...'), byId('creatorLibrary')!);
  say('Loading channel feed...');
  if (!userId) return say('Missing channel user.');
  void load(userId, normalizeMode(params.get('mode'))).catch((error: Error) => say(`Channel load failed: ${error.message}`));
}

async function load(userId: string, mode: string): Promise<void> {
  const name = showProfile(await fetchJson(`/profiles/channel/${encodeURIComponent(userId)}?mode=${mode}`), mode);
  const reply = await fetchJson(`/posts?mode=${mode}&t=${Date.now()}`);
  const all = [fieldsOf(reply).posts, reply].find(Array.isArray) ?? [];
  const isBy = (...authors: unknown[]) => first(...authors) === userId;
  const isOwnerPost = (post: Fields) => isBy(post.authorUserId, post.userId);
  const isOwnerReshare = (post: Fields) => isBy(post.resharedByUserId, post.sharedByUserId);
  const posts = all
    .map(fieldsOf)
    .filter(({ status, visibilityScope }) => status === 'public' && visibilityScope === 'public_feed')
    .filter((post) => modeOf(post) === mode && (isOwnerPost(post) || isOwnerReshare(post)));

  const creatorMedia = posts.filter((post) => isOwnerPost(post) && firstMedia(post));
  render(creatorMedia.length > 0 ? creatorMedia.map(tileHtml) : emptyHtml('No creator media yet.'), byId('creatorLibrary')!);
  render(posts.length > 0 ? posts.map((post) => cardHtml(post, name)) : emptyHtml('No channel posts yet.'), byId('channelFeed')!);
}

async function fetchJson(address: string): Promise<unknown> {
  const response = await fetch(address, { headers: bearer(findOnDevice('channelToken')) }).catch((error: unknown) => {
    throw inWords(error);
  });
  const reply: unknown = await response.json().catch(() => ({}));
  if (!response.ok) throw new Error(first(fieldsOf(reply).error) || `http_${response.status}`);
  return reply;
}

/** Answers the channel's name. */
function showProfile(reply: unknown, mode: string): string {
  const profile = fieldsOf(fieldsOf(reply).profile ?? reply);
  const name = first(profile.displayName) || 'Channel';
  const texts = {
    displayName: name,
    topTitle: `${name} Channel`,
    topSub: `${MODE_LABEL[mode]} mode`,
    modeLine: `${MODE_LABEL[mode]} mode`,
    bio: first(profile.bio, profile.headline) || 'Private Korvel Room channel.',
  };
  for (const [id, text] of Object.entries(texts)) byId(id)!.textContent = text;
  const avatar = firstAddress(profile.avatarUrl, profile.profileAvatar);
  if (avatar) byId<HTMLImageElement>('avatar')!.src = avatar;
  const hero = firstAddress(profile.coverUrl, profile.bannerUrl, profile.heroUrl, profile.coverMediaUrl);
  const isVideo = VIDEO_ENDINGS.channelHero.test(hero);
  const video = () => html`<video src=${hero} .muted=${true} autoplay loop playsinline preload="metadata"></video>`;
  if (hero) render(isVideo ? video() : html`<img src=${hero} alt="" />`, byId('heroMedia')!);
  return name;
}

const modeOf = ({ originMode, mode }: Fields) => normalizeMode(first(originMode, mode));

const firstMedia = ({ media }: Fields): Fields | undefined => (Array.isArray(media) && media[0] ? fieldsOf(media[0]) : undefined);

/** The first media item, as a still tile or to be played; nothing without an address. */
function mediaHtml(post: Fields, withControls: boolean): TemplateResult | undefined {
  const { url, src, type, kind } = firstMedia(post) ?? {};
  const address = firstAddress(url, src);
  if (!address) return undefined;
  const isVideo = first(type, kind).toLowerCase().includes('video') || VIDEO_ENDINGS.channelMedia.test(address);
  // Songs have nothing to show.
  if (!isVideo) return html`<img src=${address} alt="" loading="lazy" @error=${({ target }: Event) => (target as Element).remove()} />`;
  return html`<video src=${address} .muted=${!withControls} ?controls=${withControls} playsinline preload="metadata"></video>`;
}

function tileHtml(post: Fields): TemplateResult | typeof nothing {
  const media = mediaHtml(post, false);
  return media ? html`<div class="mediaTile">${media}<span>${first(post.title, post.body) || 'Media'}</span></div>` : nothing;
}

const cardHtml = (post: Fields, name: string) => html`
  <article class="channelPost">
    <b>${name}</b>
    <small>${MODE_LABEL[modeOf(post)]} channel</small>
    <p>${first(post.body, post.copy, post.title)}</p>
    ${mediaHtml(post, true) ?? nothing}
  </article>
`;

const emptyHtml = (text: string) => html`<p class="empty">${text}</p>`;
