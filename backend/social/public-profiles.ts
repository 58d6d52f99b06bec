import type { Express } from 'express';
import type { Records } from '../database.ts';
import { type DriverRecords, idFor } from '../drivers.ts';
import { isShowable } from '../media/picture-size.ts';

/** What other drivers see of one. */
export interface Face {
  name: string;
  /** An address of ours, or empty: a picture elsewhere would tell its owner who looks at it. */
  avatar: string;
}

const PHOTO = /^data:(image\/(?:jpeg|png|webp));base64,/;
const LONGEST_NAME = 60;
/** Twice as long and wide as pages make them. A feed shows dozens at once. */
const MOST_PIXELS = 1280 * 1280;

const NAME = `SUBSTR(TRIM(COALESCE(NULLIF(fields ->> 'displayName', ''), fields ->> 'firstName')), 1, ${LONGEST_NAME})`;
const PHOTO_START = "SUBSTR(fields ->> 'avatarBase64', 1, 40)";

export function driverFaces(records: Records, drivers: DriverRecords) {
  // Profiles carry whole photos. A list of posts would read each of them again and again; the index holds what is shown.
  records.exec(`CREATE INDEX IF NOT EXISTS driver_faces ON driver_profiles (device_id, ${NAME}, ${PHOTO_START})`);
  const find = records.prepare<[string], { name: string | null; photo: string | null }>(
    `SELECT ${NAME} AS name, ${PHOTO_START} AS photo FROM driver_profiles INDEXED BY driver_faces WHERE device_id = ?`,
  );
  /** `otherwise` names a driver whose profile has no name. */
  return (id: string, otherwise = ''): Face => {
    const profile = find.get(drivers.profileId(id) ?? '');
    return {
      name: profile?.name || otherwise || 'Driver',
      avatar: PHOTO.test(profile?.photo ?? '') ? `/api/korvel-tambo/public-profile/${id}/avatar` : '',
    };
  };
}

export type DriverFaces = ReturnType<typeof driverFaces>;

/** Name and photo are all that strangers get of a profile. */
export function publicProfileEndpoints(app: Express, records: Records, drivers: DriverRecords, faceOf: DriverFaces): void {
  const findPhoto = records
    .prepare<[string], string>(`SELECT fields ->> 'avatarBase64' FROM driver_profiles WHERE device_id = ?`)
    .pluck();

  app.get('/api/korvel-tambo/public-profile', (request, response) => {
    const asker = drivers.asking(request);
    const driver = drivers.named(request.query.deviceId, asker);
    if (!driver) return void response.status(404).json({ ok: false, error: 'not_found' });
    const { name, avatar } = faceOf(driver);
    response.json({ ok: true, deviceId: idFor(asker, driver), displayName: name, avatar });
  });

  app.get('/api/korvel-tambo/public-profile/:id/avatar', (request, response) => {
    const driver = drivers.current(request.params.id);
    const photo = (driver && findPhoto.get(drivers.profileId(driver) ?? '')) || '';
    const [start, type] = PHOTO.exec(photo) ?? [];
    const bytes = Buffer.from(photo.slice(start?.length), 'base64');
    if (!type || !isShowable(bytes, MOST_PIXELS)) return void response.status(404).json({ ok: false, error: 'not_found' });
    response.set({ 'Content-Type': type, 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'private, max-age=300' });
    response.send(bytes);
  });
}
