/*
 * Runs the outbox and the sending of reports over an in-memory `localStorage`, with the picture
 * store mocked. The first test notes its report straight into the outbox, so no picture is held in
 * memory and `sendReport` has to ask the mocked `keptPictures`. The second takes the rule that
 * `holdPictures` hands to the sweep and tries it on three ids. What is stored carries over from
 * one test to the next.
 */
import { expect, test, vi } from 'vitest';
import type { Change } from '../../lib/outbox.ts';
import { keptPictures, sweepPictures } from './kept-pictures.ts';
import { note, waiting } from './outbox.ts';
import { holdPictures, sendReport } from './reports.ts';
import { noteSignedOut } from '../sign-in/signed-out.ts';

vi.mock('./kept-pictures.ts', () => ({
  keepPicture: vi.fn(async () => {}),
  keptPictures: vi.fn(),
  dropPictures: vi.fn(async () => {}),
  sweepPictures: vi.fn(async () => {}),
}));
const stored = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, text: string) => void stored.set(key, text),
  removeItem: (key: string) => stored.delete(key),
  key: (index: number) => [...stored.keys()][index],
  get length() {
    return stored.size;
  },
});

/**
 * In the form `noteReport` leaves in the outbox: `shown` maps a field of the body to the name of
 * its picture.
 */
const post = {
  path: 'ride-posts',
  body: { caption: 'Sunset' },
  shown: { mediaImage: 'image', mediaVideo: 'video' },
  words: { taken: 'Posted to Road Feed.', failed: 'Post failed' },
};

test('a report goes out with its pictures, or waits while the phone cannot read them; without any it is told and not sent', async () => {
  const fetch = vi.fn(async () => Response.json({ ok: true }));
  vi.stubGlobal('fetch', fetch);
  note('report', 'sunset', post);
  const send = () => sendReport(waiting('report') as [Change]);
  // The rejection comes before anything is sent or released, so the same change can be sent again
  // below.
  vi.mocked(keptPictures).mockRejectedValueOnce(new Error('Connection to Indexed Database server lost'));
  await expect(send()).rejects.toThrow();
  vi.mocked(keptPictures).mockResolvedValueOnce({});
  expect(await send()).toMatchObject({ isRefused: true, text: 'Post failed: this phone did not keep its picture' });
  expect(fetch).not.toHaveBeenCalled();

  // One picture of two is enough to send; the field without one goes out as an empty string.
  vi.mocked(keptPictures).mockResolvedValueOnce({ image: 'data:image/jpeg;base64,AAAA' });
  expect(await send()).toMatchObject({ isRefused: false });
  const [[, { body }]] = fetch.mock.calls as unknown as [[string, { body: string }]];
  expect(JSON.parse(body)).toMatchObject({ caption: 'Sunset', mediaImage: 'data:image/jpeg;base64,AAAA', mediaVideo: '' });
});

test('the pictures of a report that waits for its driver to sign in again are not swept away', () => {
  stored.set('kt_user_profile', '{"signedIn":true}');
  note('report', 'sunset', post);
  noteSignedOut();
  holdPictures('ladder', {});
  // The mocked sweep deletes nothing, so its rule is called here by hand. 'ladder' passes because
  // `holdPictures` holds even an empty set before it sweeps.
  const isWanted = vi.mocked(sweepPictures).mock.lastCall![0];
  expect(['sunset', 'ladder', 'long ago'].map(isWanted)).toEqual([true, true, false]);
});
