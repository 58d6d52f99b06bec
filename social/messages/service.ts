/*
 * Asks the backend for connections, messages and driver photos, and sends answers and messages to
 * it. Requests go through `ask`, which names the phone in a header and turns a refusal into a
 * rejection; the functions around it build the path and unwrap the one field they need. A missing
 * field becomes an empty list, while a failure reaches the caller, except for photos, where it
 * becomes an empty text.
 */
import { askAsDriver } from '../../browser/driver-requests.ts';
import { storedDeviceId } from '../../browser/records/device-id.ts';
import { shownName, shownProfile } from '../../browser/records/driver-name.ts';
import type { Asking } from '../../browser/requests.ts';
import { type DirectMessage, threadKey } from './threads.ts';

const ANSWERS_WITHIN_MS = 15_000;

/** Empty for a phone on which nobody is signed in. */
export function getMyId(): string {
  const profile = shownProfile();
  // With `||` an empty text or a zero counts as missing and the next source is tried. Without a
  // stored device id, a profile holding only `id: 7` gives '7'.
  return String(storedDeviceId() || profile?.['deviceId'] || profile?.['id'] || profile?.['userId'] || '');
}

export interface ConnectionRequest {
  connectionId: string;
  requesterId?: string;
  requesterName?: string;
  requesterAvatar?: string;
  targetId?: string;
  targetName?: string;
  status?: string;
}

export interface ConnectedDriver {
  deviceId: string;
  displayName: string;
  avatar?: string;
}

interface Reply {
  ok?: boolean;
  error?: string;
  detail?: string;
}

/** Rejects what the backend refuses: a list that can't be had isn't an empty one. */
async function ask<T extends Reply>(path: string, asking: Asking = {}): Promise<T> {
  const headers = { 'X-Device-Id': getMyId() };
  let isRefused = false;
  // Only notes the status; the refusal is thrown after the reply has arrived, so that its `detail`
  // can become the error's message.
  const onStatus = (status: number) => void (isRefused = status >= 400);
  // `asking` is spread last, so a caller's option replaces the default of the same name; `headers`
  // given there would drop the device id.
  const reply = await askAsDriver<T>(path, { cache: 'no-store', timeoutMs: ANSWERS_WITHIN_MS, headers, onStatus, ...asking });
  // A reply that lacks `ok` passes if its status is below 400; only an explicit false is a
  // refusal.
  if (isRefused || reply.ok === false) throw new Error(reply.detail || 'the service did not take it');
  return reply;
}

const mine = (name = 'deviceId') => `${name}=${encodeURIComponent(getMyId())}`;

export const fetchIncoming = async () => (await ask<Reply & { requests?: ConnectionRequest[] }>(`connections/incoming?${mine()}`)).requests ?? [];
export const fetchOutgoing = async () => (await ask<Reply & { requests?: ConnectionRequest[] }>(`connections/outgoing?${mine()}`)).requests ?? [];
export const fetchContacts = async () => (await ask<Reply & { contacts?: ConnectedDriver[] }>(`connections/contacts?${mine()}`)).contacts ?? [];

/**
 * The id becomes a part of the path, so it is encoded to keep a slash or question mark in it from
 * changing the route.
 */
export const answerRequest = (id: string, action: 'accept' | 'decline') =>
  ask(`connections/${encodeURIComponent(id)}/${action}`, { method: 'POST' });

export async function fetchMessages(): Promise<{ messages: DirectMessage[]; myIds: string[] }> {
  type All = Reply & { messages?: DirectMessage[]; data?: DirectMessage[]; deviceIds?: string[] };
  const { messages, data, deviceIds } = await ask<All>(`tambo-messages-all?${mine()}&limit=50`);
  const myIds = (deviceIds ?? []).filter(Boolean).map(String);
  // The list of own ids must not be empty, or `threadsOf` would take the driver's own messages for
  // somebody else's. Blank ids were dropped above, and this phone's id stands in when none is
  // left.
  return { messages: messages ?? data ?? [], myIds: myIds.length ? myIds : [getMyId()] };
}

export async function fetchThread(otherId: string): Promise<DirectMessage[]> {
  // `threadKey` sorts the two ids, so both drivers ask for the same thread.
  const key = encodeURIComponent(threadKey(getMyId(), otherId));
  return (await ask<Reply & { messages?: DirectMessage[] }>(`tambo-messages-thread/${key}?${mine('userId')}`)).messages ?? [];
}

/** The same `clientId` sent twice is one message. Rejects when it wasn't taken. */
export async function sendDirect(to: { id: string; name: string }, body: string, clientId: string): Promise<DirectMessage> {
  const message = { senderId: getMyId(), senderLabel: shownName(), receiverId: to.id, receiverLabel: to.name, body };
  const reply = await ask<Reply & { messageId?: string; message?: DirectMessage }>('tambo-messages', {
    body: { ...message, clientId },
    outlivesPage: true,
  });
  // Stricter than `ask`: a reply with neither `ok` nor a `messageId` confirms nothing, so it
  // counts as a failure.
  if (!reply.ok && !reply.messageId) throw new Error('the service did not take it');
  // When the reply doesn't return the message, the caller gets the one just built, dated by the
  // phone's clock and without a `messageId`.
  return reply.message ?? { ...message, createdAt: Date.now() };
}

/**
 * Holds promises rather than texts, so cards drawn while a photo is still on its way share one
 * request. A failed request is kept as an empty text and isn't repeated.
 */
const avatars = new Map<string, Promise<string>>();

/** The photo of a driver, or an empty text; asked once in the page's life. */
export function fetchAvatar(deviceId: string): Promise<string> {
  if (!deviceId) return Promise.resolve('');
  const known = avatars.get(deviceId);
  if (known) return known;
  const asked = ask<Reply & { avatar?: string }>(`public-profile?deviceId=${encodeURIComponent(deviceId)}`).then(
    ({ avatar }) => avatar ?? '',
    () => '',
  );
  avatars.set(deviceId, asked);
  return asked;
}
