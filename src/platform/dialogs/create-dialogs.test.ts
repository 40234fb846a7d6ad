/*
 * Checks that dialogs still settle when their page fails them: once a system dialog over a page
 * that rejects every call, once drawn dialogs whose own window closes at once. Each fake has just
 * the members that its path through createDialogs touches, hence the casts.
 */
import { tmpdir } from 'node:os';
import { setImmediate as turn } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import type { Page } from '../page.ts';
import type { Window } from '../window.ts';
import { createDialogs } from './create-dialogs.ts';

const uncaught = vi.fn();
// The listener sits on the process, so it would outlive the test that added it.
afterEach(() => void process.off('unhandledRejection', uncaught));

test('a dialog of the system answers although the page it belongs to has gone', async () => {
  process.on('unhandledRejection', uncaught);
  const dialogs = createDialogs({
    async showFileDialog() {
      // Keeps the system dialog open for a turn, so that the cover's rejection comes while nobody
      // awaits it yet.
      await turn();
      return ['/home/anna/a.md'];
    },
  } as Partial<Parameters<typeof createDialogs>[0]> as Parameters<typeof createDialogs>[0]);
  const page: Partial<Page> = { evaluate: () => Promise.reject(new Error('The page is gone')) };
  const window = { page } as unknown as Window;
  expect(await dialogs.open({ title: 'Файл', pick: 'file', window })).toEqual(['/home/anna/a.md']);
  // Unhandled rejections are reported only after pending promise callbacks have run, hence one
  // more turn before looking.
  await turn();
  expect(uncaught).not.toHaveBeenCalled();
});

test('a box whose window is closed before anything is drawn in it is cancelled', async () => {
  const page: Partial<Page> = {
    destroyed: true,
    evaluate: () => Promise.reject(new Error('The page is gone')),
    onLoaded: () => () => {},
  };
  const window = {
    page,
    setTitle() {},
    destroy() {},
    onClosed(listener: () => void) {
      // Called during registration, this ends the wait for the page to load.
      listener();
      return () => {};
    },
  } as unknown as Window;
  const dialogs = createDialogs({
    application: { paths: { temporary: tmpdir() } },
    openWindow: () => window,
    theme: { dark: false },
    look: { light: {}, dark: {} },
    showFileDialog: null,
  } as unknown as Parameters<typeof createDialogs>[0]);
  const box = { kind: 'info', title: '', message: '', buttons: ['Да', 'Нет'] } as const;
  // With two buttons and no cancelButton, closing answers the last index, 1.
  expect(await dialogs.message(box)).toBe(1);
  expect(await dialogs.open({ title: '', pick: 'file' })).toBe(null);
});
