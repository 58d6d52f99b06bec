/*
 * Checks how an observation becomes a filed report, and which id a repeated report carries. The
 * first test calls eyeReport directly with a fixed place and time; the second installs the reports
 * on a stubbed page and reads the ids out of the bodies sent.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { eyeReport, installEyeReports, type Observation } from './reports.ts';

afterEach(() => void vi.unstubAllGlobals());

const here = { lat: 42.36, lng: -71.06 };
const now = '2026-05-01T12:00:00.000Z';

test.each<[seen: Observation, report: object]>([
  [
    {},
    {
      title: 'Korvel Eye Observation',
      label: 'Korvel Eye Observation',
      note: 'Korvel Eye road observation',
      hazardType: 'korvel_eye_observation',
      confidence: 0,
      confirmed: false,
      location: here,
      createdAt: now,
    },
  ],
  [{ label: 'Ladder' }, { title: 'Ladder', label: 'Ladder' }],
  [{ hazardType: 'debris', caption: ' In the lane ' }, { type: 'debris', hazardType: 'debris', description: 'In the lane' }],
  [{ headingDeg: 0, heading: 90, confidence: 0, score: 0.9, confirmed: 'true' }, { headingDeg: 0, confidence: 0, confirmed: false }],
  [{ imageUrl: '/a.jpg' }, { evidenceUrl: '/a.jpg', evidenceImageUrl: '/a.jpg', evidenceVideoUrl: null }],
])('%o is filed as the Eye does', (seen, report) => {
  // Only the listed fields are compared, so a row names just those that its case is about.
  const filed = eyeReport(seen, here, now);
  expect(filed).toMatchObject({ ...report, source: 'korvel_eye', reportType: 'korvel_eye', createdByKorvelEye: true });
});

test('who reports again after silence makes no second hazard', async () => {
  const ids: string[] = [];
  // Functions, so that the rejection comes into being only when its request is made.
  const answers = [() => Promise.reject(new DOMException('', 'TimeoutError')), () => Response.json({ ok: true }), () => Response.json({ ok: true })];
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('KT2', {});
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} });
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    ids.push((JSON.parse(body) as { clientId: string }).clientId);
    return answers.shift()!();
  });
  installEyeReports();
  const { eyeCreateKorvelReport: report } = (globalThis as unknown as { KT2: { eyeCreateKorvelReport: (seen: Observation) => Promise<unknown> } }).KT2;
  const seen = { hazardType: 'debris', lat: 42, lng: -71 };
  // Each call gets a fresh copy: the repeat must be recognised by its content, not by the object.
  await expect(report({ ...seen })).rejects.toThrow();
  await report({ ...seen });
  await report({ ...seen });
  expect(ids[1]).toBe(ids[0]);
  // The second call was answered, which ends the first id; the same words now make a new report.
  expect(ids[2]).not.toBe(ids[0]);
});
