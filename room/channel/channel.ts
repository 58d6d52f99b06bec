/*
 * Fills a creator's channel page from the userId and mode in the page address. installChannel
 * shows the loading texts and starts load, which fetches the profile, then the posts, filters them
 * in the page and draws two lists: the creator's own media, and the posts they wrote or reshared.
 * A refused request travels up as an Error with the HTTP status as its cause, so the one catch in
 * installChannel can tell a channel that doesn't exist from other trouble.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { freshAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { inWords } from '../../browser/requests.ts';
import { type Fields, firstText, recordOf } from '../fields.ts';
import { ANSWERS_WITHIN_MS } from '../patience.ts';
import { bearer, findOnDevice } from '../session.ts';
import { VIDEO_ENDINGS } from '../video-endings.ts';
import { webAddress } from '../web-address.ts';

const MODE_LABEL: Record<string, string | undefined> = { social: 'Social', friends: 'Friends', work: 'Work' };

const NOT_FOUND = 404;

const firstAddress = (fields: Fields, names: string[]) => webAddress(firstText(fields, names));

/**
 * Brings the spellings of the address and of posts down to the keys of MODE_LABEL: "
 * Friends_Family " becomes "friends", and an empty or unknown mode becomes "social". Modes are
 * compared after this step, so both sides must go through it.
 */
function normalizeMode(mode: string): string {
  const plain = mode.trim().toLowerCase();
  const known = plain === 'friends_family' ? 'friends' : plain;
  // A plain lookup would also find inherited names such as "constructor"; hasOwn accepts the
  // listed modes alone.
  return Object.hasOwn(MODE_LABEL, known) ? known : 'social';
}

/** One creator's channel in one mode: their media, and what they have posted or reshared. */
export function installChannel(): void {
  byId('backBtn')!.addEventListener('click', () => {
    // A channel opened in a fresh tab has no earlier page to return to, so the button leads to the
    // feed instead.
    if (history.length > 1) history.back();
    else location.href = freshAddress('/feed');
  });
  const params = new URLSearchParams(location.search);
  const userId = params.get('userId')?.trim();
  const say = (text: string) => void render(emptyHtml(text), byId('channelFeed')!);
  render(emptyHtml('Loading creator media...'), byId('creatorLibrary')!);
  say('Loading channel feed...');
  const fail = (text: string, isUnknown: boolean) => {
    say(text);
    document.body.classList.add('failed');
    byId('toFeed')!.hidden = false;
    if (isUnknown) byId('displayName')!.textContent = "This channel doesn't exist.";
  };
  // A missing or blank userId ends here, before a request is made.
  if (!userId) return fail('Missing channel user.', true);
  // Errors thrown while drawing end up here as well. They carry no status, so they show their
  // message and leave the heading as it is.
  void load(userId, normalizeMode(params.get('mode') ?? '')).catch(({ message, cause }: Error) =>
    fail(`Channel load failed: ${message}`, cause === NOT_FOUND),
  );
}

async function load(userId: string, mode: string): Promise<void> {
  // Awaited before the posts because the cards need the name. If the profile fails, the posts are
  // not asked for.
  const name = showProfile(await fetchJson(`/profiles/channel/${encodeURIComponent(userId)}?mode=${mode}`), mode);
  // The time in t makes each address a new one, so an earlier cached reply is not used again.
  const reply = await fetchJson(`/posts?mode=${mode}&t=${Date.now()}`);
  // Takes { posts: [...] } or a bare array; a reply of another shape counts as no posts.
  const all = [recordOf(reply).posts, reply].find(Array.isArray) ?? [];
  const isOwnerPost = (post: Fields) => firstText(post, ['authorUserId', 'userId']) === userId;
  const isOwnerReshare = (post: Fields) => firstText(post, ['resharedByUserId', 'sharedByUserId']) === userId;
  // Both status and scope must be public, whatever the server sent along. A post whose mode is not
  // known counts as social, so it shows on the social channel and nowhere else.
  const posts = all
    .map(recordOf)
    .filter(({ status, visibilityScope }) => status === 'public' && visibilityScope === 'public_feed')
    .filter((post) => modeOf(post) === mode && (isOwnerPost(post) || isOwnerReshare(post)));

  // Posts that were merely reshared stay out of the library, as the media is another author's;
  // they still appear in the feed.
  const creatorMedia = posts.filter((post) => isOwnerPost(post) && firstMedia(post));
  render(creatorMedia.length > 0 ? creatorMedia.map(tileHtml) : emptyHtml('No creator media yet.'), byId('creatorLibrary')!);
  render(posts.length > 0 ? posts.map((post) => cardHtml(post, name)) : emptyHtml('No channel posts yet.'), byId('channelFeed')!);
}

async function fetchJson(address: string): Promise<unknown> {
  // This catch sees requests that got no answer. An HTTP error still resolves and is dealt with
  // below.
  const response = await fetchInTime(address, { headers: bearer(findOnDevice('channelToken')), timeoutMs: ANSWERS_WITHIN_MS }).catch((error: unknown) => {
    throw inWords(error);
  });
  // A body that isn't JSON becomes an empty record, so a failed reply without a readable error
  // still gives a message such as "http_502".
  const reply: unknown = await response.json().catch(() => ({}));
  if (!response.ok) throw new Error(firstText(recordOf(reply), ['error']) || `http_${response.status}`, { cause: response.status });
  return reply;
}

/** Answers the channel's name. */
function showProfile(reply: unknown, mode: string): string {
  // The profile may come wrapped in a profile field or be the reply itself.
  const profile = recordOf(recordOf(reply).profile ?? reply);
  const name = firstText(profile, ['displayName']) || 'Channel';
  // The keys are element ids, so renaming one means changing the markup too. The loop sets
  // textContent, which shows any markup in a name or bio as plain text.
  const texts = {
    displayName: name,
    topTitle: `${name} Channel`,
    topSub: `${MODE_LABEL[mode]} mode`,
    modeLine: `${MODE_LABEL[mode]} mode`,
    bio: firstText(profile, ['bio', 'headline']) || 'Private Korvel Room channel.',
  };
  for (const [id, text] of Object.entries(texts)) byId(id)!.textContent = text;
  const avatar = firstAddress(profile, ['avatarUrl', 'profileAvatar']);
  if (avatar) byId<HTMLImageElement>('avatar')!.src = avatar;
  const hero = firstAddress(profile, ['coverUrl', 'bannerUrl', 'heroUrl', 'coverMediaUrl']);
  const isVideo = VIDEO_ENDINGS.channelHero.test(hero);
  // Browsers commonly refuse to autoplay with sound, and the muted attribute sets just the initial
  // default, hence the property.
  const video = () => html`<video src=${hero} .muted=${true} autoplay loop playsinline preload="metadata"></video>`;
  if (hero) render(isVideo ? video() : html`<img src=${hero} alt="" />`, byId('heroMedia')!);
  return name;
}

const modeOf = (post: Fields) => normalizeMode(firstText(post, ['originMode', 'mode']));

/**
 * Looks at the first item alone; a missing list, an empty one or an empty first entry gives
 * undefined.
 */
const firstMedia = ({ media }: Fields): Fields | undefined => (Array.isArray(media) && media[0] ? recordOf(media[0]) : undefined);

/** The first media item, as a still tile or to be played; nothing without an address. */
function mediaHtml(post: Fields, withControls: boolean): TemplateResult | undefined {
  const item = firstMedia(post) ?? {};
  const address = firstAddress(item, ['url', 'src']);
  if (!address) return undefined;
  // The stated type is asked first, so "video/mp4" plays even if the address has no telling
  // ending. Whatever is not recognised as video is tried as an image, which removes itself when it
  // fails to load.
  const isVideo = firstText(item, ['type', 'kind']).toLowerCase().includes('video') || VIDEO_ENDINGS.channelMedia.test(address);
  // Songs have nothing to show.
  if (!isVideo) return html`<img src=${address} alt="" loading="lazy" @error=${({ target }: Event) => (target as Element).remove()} />`;
  // One flag sets both: cards in the feed have controls and sound, tiles in the library have
  // neither.
  return html`<video src=${address} .muted=${!withControls} ?controls=${withControls} playsinline preload="metadata"></video>`;
}

function tileHtml(post: Fields): TemplateResult | typeof nothing {
  const media = mediaHtml(post, false);
  return media ? html`<div class="mediaTile">${media}<span>${firstText(post, ['title', 'body']) || 'Media'}</span></div>` : nothing;
}

/**
 * The name is that of the channel's owner, also on a post they reshared from someone else.
 */
const cardHtml = (post: Fields, name: string) => html`
  <article class="channelPost">
    <b>${name}</b>
    <small>${MODE_LABEL[modeOf(post)]} channel</small>
    <p>${firstText(post, ['body', 'copy', 'title'])}</p>
    ${mediaHtml(post, true) ?? nothing}
  </article>
`;

const emptyHtml = (text: string) => html`<p class="empty">${text}</p>`;
