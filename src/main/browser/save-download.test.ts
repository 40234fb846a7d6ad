/*
 * Runs the download saver on a fake desktop with real files in a temporary folder. Each test
 * queues the person's answers before it starts the download, and the saver uses them up in the
 * order of its dialogs: a path answers where to save, a number is the index of the pressed button.
 * What was asked, what was cancelled and what lies on the disk are then compared. The last tests
 * call finish while a file is still on its way, so there the saving has to start first.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createFakeDesktop, type FakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { createDownloadSaver } from './save-download.ts';

function prepareDownload({ arrives = true, name = 'Отчёт.pdf', after = Promise.resolve() } = {}) {
  const folder = temporaryFolder();
  const desktop = createFakeDesktop({ folder });
  const loaded = join(folder, 'loaded');
  writeFileSync(loaded, 'новое');
  const cancelled: string[] = [];
  // With arrives false this rejects a microtask later. The saver attaches its catch within start,
  // so start has to run before the test awaits anything else, or the rejection counts as
  // unhandled.
  const file = after.then(() => (arrives ? loaded : Promise.reject(new Error('connection lost'))));
  const disk = { isFull: false, holdsLoaded: false };
  const downloads = createDownloadSaver({
    desktop,
    async saveFile(path, contents) {
      // Fails one write only and clears itself, so that the second place the person picks
      // succeeds.
      if (disk.isFull) {
        disk.isFull = false;
        throw Object.assign(new Error('no space'), { code: 'ENOSPC' });
      }
      const pieces: Uint8Array[] = [];
      for await (const piece of contents) pieces.push(piece);
      writeFileSync(path, Buffer.concat(pieces));
      // A folder now stands under the loaded file's name. The saver's rm is not recursive, and
      // force excuses only a missing path, so its clean-up fails after the save has succeeded.
      if (!disk.holdsLoaded) return;
      rmSync(loaded);
      mkdirSync(loaded);
    },
    window: () => desktop.windows[0] ?? null,
    logger: createTestLog().logger,
  });
  const start = () =>
    downloads.save({ page: null, address: 'https://a.ru/', name, file, cancel: () => void cancelled.push(name) });
  // Message boxes only, without the save dialogs: an empty list means that the person was told of
  // no trouble.
  const told = () => desktop.asked.flatMap(([method, box]) => (method === 'dialogs.message' ? [box] : []));
  return { folder, desktop, loaded, cancelled, disk, start, told, finish: downloads.finish };
}

/**
 * Without a window finish returns at once, so tests of the waiting open one first.
 */
function openWindow(desktop: FakeDesktop) {
  const guard = { allowsNavigation: () => false, permissions: [] };
  const page = { folder: '.', origin: 'https://page.test', contentSecurityPolicy: '', bridge: '', guard };
  desktop.openWindow({ title: '', width: 800, height: 600, background: '#ffffff', page });
}

test('a download goes where the person says, and nothing of it stays elsewhere', async () => {
  const { folder, desktop, loaded, start } = prepareDownload({ name: '../../Отчёт: март?.pdf' });
  desktop.dialogAnswers.push(join(folder, 'here.pdf'));
  await start();
  expect(desktop.asked).toEqual([
    ['dialogs.save', { title: 'Сохранить файл', proposed: join(folder, 'Отчёт март.pdf'), unexpected: true }],
  ]);
  expect([readFileSync(join(folder, 'here.pdf'), 'utf8'), existsSync(loaded)]).toEqual(['новое', false]);
});

test('on a full disk the person reads why, and saves what has arrived in another place', async () => {
  const { folder, desktop, cancelled, disk, start, told } = prepareDownload();
  disk.isFull = true;
  // In order: the first place, button 0 for another place, the second place. The folder "full"
  // needn't exist, as the write throws before it touches the path.
  desktop.dialogAnswers.push(join(folder, 'full', 'a.pdf'), 0 as number, join(folder, 'b.pdf'));
  await start();
  expect(told()).toMatchObject([
    { message: 'Файл «Отчёт.pdf» не сохранился', detail: expect.stringContaining('закончилось место') },
  ]);
  expect([readFileSync(join(folder, 'b.pdf'), 'utf8'), cancelled]).toEqual(['новое', []]);
});

test('a saved file is not told as lost when what was loaded stays behind', async () => {
  const { folder, desktop, disk, start, told } = prepareDownload();
  disk.holdsLoaded = true;
  desktop.dialogAnswers.push(join(folder, 'a.pdf'));
  await start();
  expect([readFileSync(join(folder, 'a.pdf'), 'utf8'), told()]).toEqual(['новое', []]);
});

test('a lost connection is told, and leaves no file', async () => {
  const { folder, desktop, start, told } = prepareDownload({ arrives: false });
  // The place is asked for before the failure is looked at, so an answer is needed even here.
  desktop.dialogAnswers.push(join(folder, 'a.pdf'));
  await start();
  expect(told()).toMatchObject([{ message: 'Файл «Отчёт.pdf» не загрузился' }]);
  expect(existsSync(join(folder, 'a.pdf'))).toBe(false);
});

test('whoever wants no file gets none', async () => {
  const { cancelled, start } = prepareDownload();
  await start();
  expect(cancelled).toEqual(['Отчёт.pdf']);
});

test('a file that has arrived is saved, though its browser ends while the person chooses where', async () => {
  const { folder, desktop, loaded, start, told } = prepareDownload();
  desktop.dialogs.save = async () => {
    // Gives the saver time to open the file while the dialog is up. Removed earlier, it could no
    // longer be opened; removed now, it is still read through the open handle.
    await setTimeout(20);
    rmSync(loaded);
    return join(folder, 'a.pdf');
  };
  await start();
  expect([readFileSync(join(folder, 'a.pdf'), 'utf8'), told()]).toEqual(['новое', []]);
});

test('the program ends after a file that is on its way, or without it when the person says so', async () => {
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const { folder, desktop, start, finish } = prepareDownload({ after: arrival });
  const place = join(folder, 'a.pdf');
  openWindow(desktop);
  // The place goes to the save dialog, 1 ends the first finish at once, and 0 makes the second one
  // wait.
  desktop.dialogAnswers.push(place, 1 as number, 0 as number);
  const saving = start();
  await finish();
  expect(existsSync(place)).toBe(false);
  const finished = finish();
  // The close handler is already in place, because finish registers it before it first awaits. It
  // turns closing into hiding.
  desktop.windows[0]!.close();
  expect(desktop.windows[0]!.state).toMatchObject({ visible: false, destroyed: false });
  arrive();
  await finished;
  expect(readFileSync(place, 'utf8')).toBe('новое');
  await saving;
});

test.each([
  ['the window is lost', ({ windows }: FakeDesktop) => windows[0]!.destroy()],
  ['the system ends the session', ({ application }: FakeDesktop) => application.raise.sessionEnd()],
  ['the person quits once more', ({ application }: FakeDesktop) => application.quit()],
])('the program waits for no file any more when %s', async (_, happen) => {
  // This file never arrives, so only the event under test can settle finish.
  const { folder, desktop, start, finish } = prepareDownload({ after: new Promise(() => {}) });
  desktop.dialogAnswers.push(join(folder, 'a.pdf'), 0 as number);
  openWindow(desktop);
  void start();
  const finished = finish();
  happen(desktop);
  await finished;
  // What else is to end comes after it.
  expect(desktop.application.ended).toBe(false);
});
