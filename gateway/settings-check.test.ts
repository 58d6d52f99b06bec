/*
 * Feeds checkSettings one slip at a time and expects a single message in the right list, then
 * makes sure that the documented names raise no note.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { checkSettings } from './settings-check.ts';

test.each<[slip: NodeJS.ProcessEnv, told: { stops?: string; notes?: string }]>([
  [{ GW_PORT: '80x' }, { stops: 'GW_PORT' }],
  [{ GW_CONNECTIONS_PER_CLIENT: 'many' }, { stops: 'GW_CONNECTIONS_PER_CLIENT' }],
  [{ OPENAI_TALKS_A_DAY: 'few' }, { stops: 'OPENAI_TALKS_A_DAY' }],
  [{ GW_MEDIA_GB: '500 MB' }, { stops: 'GW_MEDIA_GB' }],
  [{ API_TARGET: 'backend.example' }, { stops: 'API_TARGET' }],
  [{ API_TARGET: 'https://backend.example/v1' }, { notes: 'has a path' }],
  [{ GW_PROXIES: 'loopbak' }, { stops: 'GW_PROXIES' }],
  [{ GW_PUBLIC_DIR: '/no/such/folder' }, { stops: '/no/such/folder' }],
  [{ GW_TLS_CERT: '/etc/cert.pem' }, { stops: 'belong together' }],
  [{ GW_TLS_CERT: '/no/cert.pem', GW_TLS_KEY: '/no/key.pem' }, { stops: '/no/key.pem' }],
  [{ GW_PLATFORM_API: 'true' }, { notes: 'on or off' }],
  [{ GW_PROT: '3999' }, { notes: 'GW_PROT' }],
  [{ KT_MAPSTYLE: 'https://maps.example/style.json' }, { notes: 'KT_MAPSTYLE' }],
  [{ KT_MAP_STYLE: 'notaurl' }, { notes: 'KT_MAP_STYLE is "notaurl"' }],
])('%j is told', (slip, { stops = '', notes = '' }) => {
  const told = checkSettings(slip);
  // Both counts matter: a slip that also sets off a second message, or lands in the other list,
  // fails here.
  expect([told.stops.length, told.notes.length]).toEqual([stops ? 1 : 0, notes ? 1 : 0]);
  expect([...told.stops, ...told.notes].join()).toContain(stops || notes);
});

test('nothing is said of the settings that are described', () => {
  const described = ['README.md', 'docs/settings.md'].map((file) => readFileSync(file, 'utf8')).join();
  // Without a match this is an empty list, which would pass the last check unnoticed but for the
  // count in between.
  const names = [...new Set(described.match(/`(GW|KT)_\w+`/g))].map((name) => name.slice(1, -1));
  expect(names.length).toBeGreaterThan(20);
  // Empty values count as unset, so what could still be noted is a name the check doesn't know.
  expect(checkSettings(Object.fromEntries(names.map((name) => [name, '']))).notes).toEqual([]);
});
