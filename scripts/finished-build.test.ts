/*
 * Tries out the build keeper on real temporary folders, with small made-up builds in place of the
 * bundler. The tests cover when a build runs and what survives it, which packed files are carried
 * over, and what changes the mark that decides whether to build.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { finishBuild, markOf } from './finished-build.ts';

/**
 * Registers its own clean-up with the running test, so it has to be called from inside one.
 */
function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'build-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test('a build takes the place of the one before when it is whole, keeps its scripts for a day, and is made only after a change', async () => {
  // Only the date is faked: the day that old scripts are kept is counted with it, while real
  // timers go on working.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const folder = join(newFolder(), 'dist');
  const scripts = () => readdirSync(join(folder, 'js')).toSorted();
  let built = 0;
  const make = (name: string) =>
    finishBuild(folder, name, async (next) => {
      built++;
      mkdirSync(join(next, 'js'), { recursive: true });
      writeFileSync(join(next, 'js', `map-${name}.js`), name);
      if (name === 'broken') throw new Error('a fault in a page');
      // A disk that is full once all is built fails there, too.
      if (name === 'unnoted') mkdirSync(join(next, '.build.json'));
      // While a later build is being made, the folder in use must still hold the earlier scripts.
      if (built > 1) expect(scripts()).toContain('map-1.js');
    });
  // With no earlier build to fall back on, the fault is thrown; further down, the same fault is
  // only answered, because build 2 is there.
  await expect(make('broken')).rejects.toThrow('a fault');
  built = 0;
  await make('1');
  await make('1');
  expect([built, scripts()]).toEqual([1, ['map-1.js']]);
  await make('2');
  expect(scripts()).toEqual(['map-1.js', 'map-2.js']);
  expect(await make('broken')).toEqual(new Error('a fault in a page'));
  expect(await make('unnoted')).toMatchObject({ code: 'EISDIR' });
  expect(scripts()).toEqual(['map-1.js', 'map-2.js']);
  // Builds nothing, as the failed attempts left the note of build 2 in place. So the count is
  // four: 1, 2, broken and unnoted.
  await make('2');
  expect(built).toBe(4);
  // A script's day starts when it is replaced, not when it is built. At 40 hours map-1 has been
  // replaced for 40 and goes, while map-2 has been for only 20 and stays.
  vi.setSystemTime(Date.now() + 20 * 3_600_000);
  await make('3');
  expect(scripts()).toEqual(['map-1.js', 'map-2.js', 'map-3.js']);
  vi.setSystemTime(Date.now() + 20 * 3_600_000);
  await make('4');
  expect(scripts()).toEqual(['map-2.js', 'map-3.js', 'map-4.js']);
});

test('what is packed already stays so for as long as its name tells its content', async () => {
  const folder = join(newFolder(), 'dist');
  // The first lies in a `built` folder, where a new content means a new name, so its packed form
  // may be carried over. The second keeps its name when its content changes, and an old packed
  // form would be served for new content.
  const files = ['js/built/map-1.js', 'js/shared.js'];
  const make = (name: string) =>
    finishBuild(folder, name, async (next) => {
      mkdirSync(join(next, 'js/built'), { recursive: true });
      for (const file of files) writeFileSync(join(next, file), name);
    });
  await make('1');
  for (const file of files) writeFileSync(join(folder, `${file}.br`), 'packed');
  await make('2');
  const left = () => readdirSync(join(folder, 'js'), { recursive: true }).toSorted();
  expect(left()).toEqual(['built', 'built/map-1.js', 'built/map-1.js.br', 'shared.js']);
  // Also when nobody knows any more what belonged to the build.
  writeFileSync(join(folder, 'js/shared.js.br'), 'packed');
  // Without the note the files are listed from the folder itself, and packed ones must not slip in
  // as scripts of an earlier build.
  rmSync(join(folder, '.build.json'));
  await make('3');
  expect(left()).toEqual(['built', 'built/map-1.js', 'built/map-1.js.br', 'shared.js']);
});

test('what pages are made of has a mark of its own', () => {
  const folder = newFolder();
  const mark = (settings: object) => markOf(folder, settings, join(folder, 'records'));
  const marks = [mark({})];
  // Compares with all the marks so far and remembers a new one, so the order of the checks below
  // matters.
  const isNew = (settings = {}) => {
    const next = mark(settings);
    return !marks.includes(next) && marks.push(next) > 0;
  };
  expect(isNew()).toBe(false);
  expect(isNew({ KT_MAP_STYLE: '/style' })).toBe(true);
  mkdirSync(join(folder, 'pages'));
  writeFileSync(join(folder, 'pages/map.ts'), '1');
  expect(isNew()).toBe(true);
  // One more character changes the size, so the mark differs even if both writes get the same
  // time.
  writeFileSync(join(folder, 'pages/map.ts'), '12');
  expect(isNew()).toBe(true);
  mkdirSync(join(folder, 'records'));
  // The records folder was passed as the data folder, so it is skipped, as `dist` is by its name;
  // otherwise running or building the app would itself call for a new build.
  writeFileSync(join(folder, 'records/backend.sqlite'), '1');
  expect(isNew()).toBe(false);
  mkdirSync(join(folder, 'dist'));
  writeFileSync(join(folder, 'dist/map.js'), '1');
  expect(isNew()).toBe(false);
});
