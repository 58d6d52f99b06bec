/*
 * Builds the card of a hazard that a driver reported. The title picks the icon, the votes or a
 * given percentage set the score and its ring, and the reward goes into the row of actions. Texts
 * that the record lacks are replaced by general ones, so a nearly empty record still gives a whole
 * card.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { ageLabel } from '../../lib/ages.ts';
import { ranked } from '../../lib/hazards/kinds.ts';
import { SHOWN } from '../../lib/hazards/table.ts';
import { avatar } from '../../ui/avatar.ts';
import { actionRow, mediaBlock, placeLine, takeMeThere } from './card-parts.ts';
import { hazardConfidence, hazardReward, hazardRingClass } from './hazard-confidence.ts';
import { locationLine, placeName } from './location-line.ts';
import { asText, type FeedRecord, firstSet, hazardId, textOf } from './record.ts';

const PICTURE_FIELDS = ['avatar', 'avatarUrl', 'reporterAvatarUrl', 'avatarBase64', 'reporterAvatarBase64'];

/**
 * The patterns are compiled once, and their order matters: iconFor takes the first that matches.
 * Titles are lower-cased before the test, so the words have to be lower case too.
 */
const ICONS = ranked((key) => SHOWN[key].feedIcon).map(({ words, icon }) => ({ icon, pattern: new RegExp(words) }));
export const iconFor = (title: string): string => ICONS.find(({ pattern }) => pattern.test(title.toLowerCase()))?.icon ?? '⚠️';

/** A reward that nobody has earned yet only shows where the hazard itself speaks of drivers who were helped. */
export function isRewardHidden(reward: number | null, shown: string): boolean {
  // Without a reward, 'Confirmed by 2' keeps it in view and 'Confirmed by 0' doesn't. For
  // 'helped', a digit from 1 to 9 may stand anywhere in the text. A reward of 0 isn't null and is
  // never hidden.
  return reward === null && !/Confirmed by\s+[1-9]/i.test(shown) && !(/helped/i.test(shown) && /[1-9]/.test(shown));
}

const hazardRewardHtml = (reward: number | null) =>
  reward === null
    ? html`<div class="token token-empty">Reward pending</div>`
    : html`<div class="token">+${reward}<span>Tokens earned</span></div>`;

/** What a driver has reported for others. */
export function hazardCard(hazard: FeedRecord): TemplateResult {
  const title = textOf(hazard, 'label', 'title', 'type') || 'Hazard';
  const reporter = textOf(hazard, 'displayName', 'reporterLabel', 'korvelTamboDisplayName') || 'Driver';
  const picture = firstSet(hazard, PICTURE_FIELDS);
  const description = asText(hazard['description']) || 'Potential road hazard ahead. Use caution.';
  const place = locationLine(hazard);
  const age = ageLabel('roadCard', hazard['createdAt']);
  const percent = `${hazardConfidence(hazard)}%`;
  const reward = hazardReward(hazard);
  // The dislikes of a hazard are its dismissals, a count that hazardConfidence and the ring read
  // as well.
  const { lat, lng, likes, dismissals: dislikes, comments } = hazard;
  // Values that are missing join as empty texts, so they add no words to the test.
  const hidesReward = isRewardHidden(reward, [title, reporter, age, place, description, percent, likes, dislikes, comments].join('\n'));
  // The reward is part of the markup either way; only the class tells that it is to be hidden.
  return html`<article class="card hazard-card ${hidesReward ? 'hazard-no-reward' : ''}">
    <header>
      <span class="hazard-icon" aria-hidden="true">${iconFor(title)}</span>
      <div class="who">
        <div class="name">${title}</div>
        <div class="age">${picture ? avatar(reporter, picture) : nothing}${reporter} reported · ${age}</div>
        ${placeLine(place)}
        <span class="badge">HAZARD</span>
      </div>
      <div class="score ${hazardRingClass(hazard)}">${percent}<i></i></div>
    </header>
    ${mediaBlock(hazard)}
    <div class="post-info">
      <p class="desc">${description}</p>
      ${takeMeThere(lat, lng, placeName(hazard) || title)}
    </div>
    ${actionRow({ type: 'hazard_report', id: hazardId(hazard), likes, dislikes, comments }, hazardRewardHtml(reward))}
  </article>`;
}
