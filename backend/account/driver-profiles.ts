import type { Express, Request, Response } from 'express';
import { notFromElsewhere } from '../../gateway/other-sites.ts';
import type { Records } from '../database.ts';
import { type Fields, plainFields, readChangeTimes, readDeviceId, readEmail, readFields, readText } from '../input.ts';
import { networkOf, sharedRoom } from '../room.ts';
import { driverSettings } from './driver-settings.ts';
import { drivenBefore } from './driver-stats.ts';
import { phoneOf } from './drives.ts';
import { oneTimeCodes } from './one-time-codes.ts';
import { profileRecords } from './profile-records.ts';
import { signInEndpoint } from './sign-in.ts';
import { LARGEST_PROFILE } from './stored-profiles.ts';

/** A driver may mistype their address now and then. */
const MOST_SLIPS = 5;
/** Header that proves that whoever asks for the profile of an e-mail address can read its mail. */
const CODE_HEADER = 'X-Email-Code';

/** Profiles and settings of drivers. The device id is a driver's only credential, so nothing here is found without it. */
export function profileEndpoints(app: Express, records: Records): void {
  const profiles = profileRecords(records);
  const keepFor = sharedRoom(records);
  const settings = driverSettings(records);

  const profileOf = (deviceId: string): Fields | null => {
    const fields = profiles.ofDevice(deviceId);
    return fields && { deviceId, ...fields, ...settings.shared(deviceId), signedIn: profiles.isSignedIn(deviceId) };
  };

  app.post('/api/korvel-tambo/driver-profile', (request, response) => {
    const sent = readFields(request.body);
    const deviceId = readDeviceId(sent.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // Whether a phone is signed in is not for the phone to say.
    const { deviceId: _, signedIn: _said, wasSignedIn: _was, unsentFor: _for, ...fields } = plainFields(sent);
    keepFor(request, () => {
      profiles.save(deviceId, fields, readChangeTimes(sent));
      settings.keep(deviceId, sent);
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
    keepFor(request, () => profiles.save(deviceId, plainFields({ displayName, firstName, phone }), readChangeTimes(request.body)));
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
    keepFor(request, () =>
      profiles.save(deviceId, { avatarBase64: photo, avatar: '', avatarUrl: '', profileAvatarUrl: '' }, readChangeTimes(request.body)),
    );
    response.json({ ok: true });
  });

  const codes = oneTimeCodes();
  const hasDriven = drivenBefore(records);
  /** Addresses and phones cost nothing to invent, so others of a network share its codes. */
  const sendCode = (request: Request, email: string, deviceId: string | null): void => {
    if (profiles.passwordOf(email) !== null) codes.send(email, null);
    else if (deviceId && hasDriven({ deviceId })) codes.send(email, deviceId, MOST_SLIPS);
    else codes.send(email, networkOf(request));
  };
  app.get('/api/korvel-tambo/driver-profile/by-email', notFromElsewhere, (request, response) => {
    const email = readEmail(request.query.email);
    if (!email) return void response.status(400).json({ ok: false, error: 'email_required' });
    const code = request.get(CODE_HEADER);
    if (!code) {
      sendCode(request, email, phoneOf(request));
      // The same answer for every address: it must not tell who has a profile.
      return void response.status(401).json({ ok: false, error: 'code_required' });
    }
    if (!codes.redeem(email, code)) return void response.status(401).json({ ok: false, error: 'code_wrong' });
    const profile = profiles.ofEmail(email);
    response.json(profile ? { ok: true, found: true, profile } : { ok: true, found: false });
  });
  signInEndpoint(app, records, { profiles, codes, sendCode, profileOf });

  app.get('/api/korvel-tambo/profile/settings', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    response.json({ ok: true, ...settings.shared(deviceId) });
  });
  const changeSettings = (request: Request, response: Response) => {
    const sent = readFields(request.body);
    const deviceId = readDeviceId(sent.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    keepFor(request, () => settings.keep(deviceId, sent));
    response.json({ ok: true, ...settings.shared(deviceId) });
  };
  // Pages that are being left can only post.
  app.post('/api/korvel-tambo/profile/settings', changeSettings);
  app.patch('/api/korvel-tambo/profile/settings', changeSettings);

  // This backend remembers nothing of what the Eye has seen.
  app.post('/api/korvel-tambo/korvel-eye/memory/clear', (_request, response) => void response.json({ ok: true }));
}
