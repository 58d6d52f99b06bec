/*
 * Offers a list of people and turns a click on one of them into a session. The list comes from the
 * server; the click posts the chosen id, keeps the token and the person's details on the device
 * and leaves for the feed. Where the list can't be had, its place is taken by a message whose
 * action runs the same loading again.
 */
import { html, render } from 'lit-html';
import { freshAddress } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import { emptyReason } from '../ui/empty-text.ts';
import { ANSWERS_WITHIN_MS } from './patience.ts';

interface Person {
  userId: string;
  displayName: string;
  bio: string;
  avatarUrl: string;
}

/** Signs in as one of the platform's invented people, and leaves on the device what its pages look for. */
export function installSignIn(): void {
  // The page must have this element. Both the list and the message are rendered into it, so each
  // replaces the other.
  const list = byId('people')!;
  void show();

  async function show(): Promise<void> {
    try {
      const { people } = await askJson<{ people: Person[] }>('/auth/people', { mustSucceed: true, timeoutMs: ANSWERS_WITHIN_MS });
      render(people.map(personHtml), list);
    } catch {
      render(emptyReason(["Signing in isn't possible right now.", "The platform isn't answering."], [{ text: 'Try again', go: () => void show() }]), list);
    }
  }

  const personHtml = (person: Person) => html`
    <button class="kt-list-item" @click=${() => void signIn(person)}>
      <img src=${person.avatarUrl} alt="" />
      <span class="kt-list-body"><span class="kt-list-name">${person.displayName}</span><span class="kt-list-meta">${person.bio}</span></span>
      <span class="kt-list-arrow">›</span>
    </button>
  `;
}

async function signIn({ userId, displayName, avatarUrl }: Person): Promise<void> {
  try {
    // A refused or late answer throws before anything is written, so the device keeps whatever
    // session it had.
    const { token } = await askJson<{ token: string }>('/auth/login', { body: { userId }, mustSucceed: true, timeoutMs: ANSWERS_WITHIN_MS });
    // These keys must stay among those that the searches in session.ts try. `kr_user_id` is in all
    // four searches for a user; `channelToken` knows `token` but not `kr_token`.
    const session = { token, kr_token: token, kr_user_id: userId, kr_display_name: displayName, kr_avatar: avatarUrl };
    for (const [key, value] of Object.entries(session)) deviceStore.writeText(key, value);
    // Back leads to where the driver came from, and not to the question who they are.
    location.replace(freshAddress('/feed'));
  } catch {
    alert("Couldn't sign you in: the platform isn't answering. Try again.");
  }
}
