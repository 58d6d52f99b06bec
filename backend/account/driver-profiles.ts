import type { Express, Request, Response } from 'express';
import type { Records } from '../database.ts';
import { OWNER } from '../drivers.ts';
import { boundedJson, type Fields, plainFields, readChangeTime, readDeviceId, readEmail, readFields, readText } from '../input.ts';
import { networkOf, sharedRoom } from '../room.ts';
import { oneTimeCodes } from './one-time-codes.ts';
import { profileRecords } from './profile-records.ts';
import { signInEndpoint } from './sign-in.ts';
import { LARGEST_PROFILE } from './stored-profiles.ts';

/** Header that proves that whoever asks for the profile of an e-mail address can read its mail. */
const CODE_HEADER = 'X-Email-Code';

const SETTINGS_BLOCKS = ['navSettings', 'eyeSettings'] as const;
/** A hundred times what today's switches need. */
const LARGEST_SETTINGS = 100_000;

/** Profiles and settings of drivers. The device id is a driver's only credential, so nothing here is found without it. */
export function profileEndpoints(app: Express, records: Records): void {
  const profiles = profileRecords(records);
  const keepFor = sharedRoom(records);
  // The phone's own come last, and win.
  const findSettings = records.prepare<{ deviceId: string }, { block: (typeof SETTINGS_BLOCKS)[number]; fields: string }>(`
    SELECT block, fields FROM driver_settings
    WHERE device_id IN (@deviceId, ${OWNER}) AND block IN (${SETTINGS_BLOCKS.map((block) => `'${block}'`).join()})
    ORDER BY device_id = @deviceId`);
  const saveSettings = records.prepare(`
    INSERT INTO driver_settings (device_id, block, fields) VALUES (@deviceId, @block, @fields)
    ON CONFLICT (device_id, block) DO UPDATE SET fields = excluded.fields`);
  const saveForNextPhone = records.prepare(`INSERT OR REPLACE INTO driver_settings (device_id, block, fields) VALUES (${OWNER}, @block, @fields)`);

  /** What hasn't been chosen on a phone itself is as the driver chose last. */
  const settingsOf = (deviceId: string): Record<string, Fields> => {
    const settings: Record<string, Fields> = {};
    for (const { block, fields } of findSettings.all({ deviceId })) settings[block] = { ...settings[block], ...(JSON.parse(fields) as Fields) };
    return settings;
  };

  /** Lays the fields that were sent over the stored ones. */
  const mergeSettings = (deviceId: string, sent: Fields) => {
    const stored = settingsOf(deviceId);
    for (const block of SETTINGS_BLOCKS) {
      const fields = plainFields(sent[block]);
      if (!Object.keys(fields).length) continue;
      const kept = { deviceId, block, fields: boundedJson({ ...stored[block], ...fields }, LARGEST_SETTINGS) };
      saveForNextPhone.run(kept);
      saveSettings.run(kept);
    }
  };

  const profileOf = (deviceId: string): Fields | null => {
    const fields = profiles.ofDevice(deviceId);
    return fields && { deviceId, ...fields, ...settingsOf(deviceId), signedIn: profiles.isSignedIn(deviceId) };
  };

  app.post('/api/korvel-tambo/driver-profile', (request, response) => {
    const sent = readFields(request.body);
    const deviceId = readDeviceId(sent.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // Whether a phone is signed in is not for the phone to say.
    const { deviceId: _, signedIn: _said, wasSignedIn: _was, unsentFor: _for, ...fields } = plainFields(sent);
    keepFor(request, () => {
      profiles.save(deviceId, fields, readChangeTime(sent));
      mergeSettings(deviceId, sent);
    });
    response.json({ ok: true, profile: profileOf(deviceId) });
  });

  app.get('/api/korvel-tambo/driver-profile', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    const profile = profileOf(deviceId);
    response.json(profile ? { ok: true, found: true, profile } : { ok: true, found: false });
  });

  app.post('/api/korvel-tambo/driver-profile/update', (request, response) => {
    const { deviceId: sentId, displayName, firstName, phone } = readFields(request.body);
    const deviceId = readDeviceId(sentId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!readText(displayName)) return void response.status(400).json({ ok: false, error: 'display_name_required' });
    keepFor(request, () => profiles.save(deviceId, plainFields({ displayName, firstName, phone }), readChangeTime(request.body)));
    response.json({ ok: true, profile: profileOf(deviceId) });
  });

  app.post('/api/korvel-tambo/driver-profile/avatar', (request, response) => {
    const { deviceId: sentId, avatarBase64 } = readFields(request.body);
    const deviceId = readDeviceId(sentId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    const photo = readText(avatarBase64, LARGEST_PROFILE);
    if (!photo?.startsWith('data:image/')) return void response.status(400).json({ ok: false, error: 'photo_required' });
    if (!profiles.ofDevice(deviceId)) return void response.status(404).json({ ok: false, error: 'profile_not_found' });
    // Wherever an earlier photo is named, it would be shown in place of this one.
    keepFor(request, () => profiles.save(deviceId, { avatarBase64: photo, avatar: '', avatarUrl: '', profileAvatarUrl: '' }, readChangeTime(request.body)));
    response.json({ ok: true });
  });

  const codes = oneTimeCodes();
  app.get('/api/korvel-tambo/driver-profile/by-email', (request, response) => {
    const email = readEmail(request.query.email);
    if (!email) return void response.status(400).json({ ok: false, error: 'email_required' });
    const code = request.get(CODE_HEADER);
    if (!code) {
      if (!codes.send(email, networkOf(request))) return void response.status(429).json({ ok: false, error: 'too_many_codes' });
      // The same answer for every address: it must not tell who has a profile.
      return void response.status(401).json({ ok: false, error: 'code_required' });
    }
    if (!codes.redeem(email, code)) return void response.status(401).json({ ok: false, error: 'code_wrong' });
    const profile = profiles.ofEmail(email);
    response.json(profile ? { ok: true, found: true, profile } : { ok: true, found: false });
  });
  signInEndpoint(app, records, profiles, codes, profileOf);

  app.get('/api/korvel-tambo/profile/settings', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    response.json({ ok: true, ...settingsOf(deviceId) });
  });
  const changeSettings = (request: Request, response: Response) => {
    const sent = readFields(request.body);
    const deviceId = readDeviceId(sent.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    keepFor(request, () => mergeSettings(deviceId, sent));
    response.json({ ok: true, ...settingsOf(deviceId) });
  };
  // Pages that are being left can only post.
  app.post('/api/korvel-tambo/profile/settings', changeSettings);
  app.patch('/api/korvel-tambo/profile/settings', changeSettings);

  // This backend remembers nothing of what the Eye has seen.
  app.post('/api/korvel-tambo/korvel-eye/memory/clear', (_request, response) => void response.json({ ok: true }));
}
