/*
 * Stores what drivers say about themselves, and gives it back to the phone that sends the same
 * device id. Profile fields and settings lie in separate tables and are laid over each other in
 * the answers. What is sent is merged into what is stored, so a page may send just what changed.
 * The one way to a profile without its device id is by e-mail address, and takes two calls: the
 * first has a code sent, the second brings it in the header.
 */
import type { Express, Request, Response } from 'express';
import type { Records } from './database.ts';
import { type Fields, readFields, readText } from './input.ts';
import { oneTimeCodes } from './one-time-codes.ts';

/** Header that proves that whoever asks for the profile of an e-mail address can read its mail. */
const CODE_HEADER = 'X-Email-Code';

const FIELD_NAME = /^[a-zA-Z][a-zA-Z0-9]{0,39}$/;
/** A profile picture travels as text. */
const LONGEST_FIELD = 8_000_000;
/**
 * Only these blocks are stored; others in a request are passed over.
 */
const SETTINGS_BLOCKS = ['navSettings', 'eyeSettings'] as const;

/** Profiles and settings of drivers. The device id is a driver's only credential, so nothing here is found without it. */
export function profileEndpoints(app: Express, records: Records): void {
  const findProfile = records.prepare<[string], { fields: string }>('SELECT fields FROM driver_profiles WHERE device_id = ?');
  // Whoever used the address first owns it; a later profile can't take its place.
  const findByEmail = records.prepare<[string], { fields: string }>(
    'SELECT fields FROM driver_profiles WHERE email = ? ORDER BY created_at LIMIT 1',
  );
  // An update leaves `created_at` alone, so it stays the time of the first save, by which the
  // search by e-mail sorts.
  const saveProfile = records.prepare(`
    INSERT INTO driver_profiles (device_id, email, fields, created_at) VALUES (@deviceId, @email, @fields, @now)
    ON CONFLICT (device_id) DO UPDATE SET email = excluded.email, fields = excluded.fields`);
  const findSettings = records.prepare<[string], { block: string; fields: string }>(
    'SELECT block, fields FROM driver_settings WHERE device_id = ?',
  );
  const saveSettings = records.prepare(`
    INSERT INTO driver_settings (device_id, block, fields) VALUES (?, ?, ?)
    ON CONFLICT (device_id, block) DO UPDATE SET fields = excluded.fields`);

  const settingsOf = (deviceId: string): Record<string, Fields> =>
    Object.fromEntries(findSettings.all(deviceId).map(({ block, fields }) => [block, JSON.parse(fields) as Fields]));

  /** Lays the fields that were sent over the stored ones. */
  const mergeSettings = (deviceId: string, sent: Fields) => {
    // With `{a: 1, b: 2}` stored, sending `{b: 3}` leaves `{a: 1, b: 3}`. A field sent as null is
    // stored as null, not removed. A block without usable fields writes nothing.
    const stored = settingsOf(deviceId);
    for (const block of SETTINGS_BLOCKS) {
      const fields = plainFields(sent[block]);
      if (Object.keys(fields).length) saveSettings.run(deviceId, block, JSON.stringify({ ...stored[block], ...fields }));
    }
  };

  // Settings come last, so a block wins over a profile field of the same name.
  const profileOf = (fields: string, deviceId: string) => ({ ...(JSON.parse(fields) as Fields), ...settingsOf(deviceId) });

  app.post('/api/korvel-tambo/driver-profile', (request, response) => {
    const sent = readFields(request.body);
    const deviceId = readDeviceId(sent.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // The device id must not get into the stored fields: the search by e-mail returns them as they
    // are. Nested settings fall out here too.
    const { deviceId: _, ...fields } = plainFields(sent);
    const stored = findProfile.get(deviceId);
    const profile: Fields = { ...(stored && (JSON.parse(stored.fields) as Fields)), ...fields };
    // The address is read from the merged profile, so a save that doesn't mention it keeps it. One
    // that can't be read leaves the column null.
    saveProfile.run({ deviceId, email: readEmail(profile.email), fields: JSON.stringify(profile), now: Date.now() });
    // Takes `sent` and not `fields`, which has lost the settings blocks. It has to run before the
    // answer, which reads them from the table again.
    mergeSettings(deviceId, sent);
    response.json({ ok: true, profile: { deviceId, ...profileOf(JSON.stringify(profile), deviceId) } });
  });

  app.get('/api/korvel-tambo/driver-profile', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    const stored = findProfile.get(deviceId);
    response.json(
      stored ? { ok: true, found: true, profile: { deviceId, ...profileOf(stored.fields, deviceId) } } : { ok: true, found: false },
    );
  });

  const codes = oneTimeCodes();
  app.get('/api/korvel-tambo/driver-profile/by-email', (request, response) => {
    const email = readEmail(request.query.email);
    if (!email) return void response.status(400).json({ ok: false, error: 'email_required' });
    const code = request.get(CODE_HEADER);
    if (!code) {
      codes.send(email);
      // The same answer for every address: it must not tell who has a profile.
      return void response.status(401).json({ ok: false, error: 'code_required' });
    }
    // Comes before the search, so a wrong code gets the same answer whether or not there is a
    // profile.
    if (!codes.redeem(email, code)) return void response.status(401).json({ ok: false, error: 'code_wrong' });
    const stored = findByEmail.get(email);
    // Settings are left out, as they belong to a device id, which this answer doesn't name.
    response.json(stored ? { ok: true, found: true, profile: JSON.parse(stored.fields) as Fields } : { ok: true, found: false });
  });

  app.get('/api/korvel-tambo/profile/settings', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    response.json({ ok: true, ...settingsOf(deviceId) });
  });
  // Serves both methods below, so a post merges just as a patch does.
  const changeSettings = (request: Request, response: Response) => {
    const sent = readFields(request.body);
    const deviceId = readDeviceId(sent.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    mergeSettings(deviceId, sent);
    response.json({ ok: true, ...settingsOf(deviceId) });
  };
  // Pages that are being left can only post.
  app.post('/api/korvel-tambo/profile/settings', changeSettings);
  app.patch('/api/korvel-tambo/profile/settings', changeSettings);
}

const readDeviceId = (value: unknown) => {
  // Anything shorter than 16 characters counts as no id, and the endpoints answer 400.
  const id = readText(value, 100);
  return id && id.length >= 16 ? id : null;
};

const readEmail = (value: unknown) => {
  const email = readText(value, 254)?.toLowerCase();
  return email && /^[^@\s]+@[^@\s]+$/.test(email) ? email : null;
};

/** The fields that hold a single value; anything nested or oddly named stays out. */
function plainFields(value: unknown): Fields {
  // The limit of 100 comes after the filters, so fields that are turned away don't take the place
  // of good ones.
  return Object.fromEntries(
    Object.entries(readFields(value))
      .filter(([name, field]) => FIELD_NAME.test(name) && (field === null || ['string', 'number', 'boolean'].includes(typeof field)))
      .filter(([, field]) => typeof field !== 'string' || field.length <= LONGEST_FIELD)
      .slice(0, 100),
  );
}
