import { expect, test } from 'vitest';
import { eyeReport, type Observation } from './reports.ts';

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
  const filed = eyeReport(seen, here, now);
  expect(filed).toMatchObject({ ...report, source: 'korvel_eye', reportType: 'korvel_eye', createdByKorvelEye: true });
});
