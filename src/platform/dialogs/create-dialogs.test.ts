import { setImmediate as turn } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import type { Page } from '../page.ts';
import type { Window } from '../window.ts';
import { createDialogs } from './create-dialogs.ts';

const uncaught = vi.fn();
afterEach(() => void process.off('unhandledRejection', uncaught));

test('a dialog of the system answers although the page it belongs to has gone', async () => {
  process.on('unhandledRejection', uncaught);
  const dialogs = createDialogs({
    async showFileDialog() {
      await turn();
      return ['/home/anna/a.md'];
    },
  } as Partial<Parameters<typeof createDialogs>[0]> as Parameters<typeof createDialogs>[0]);
  const page: Partial<Page> = { evaluate: () => Promise.reject(new Error('The page is gone')) };
  const window = { page } as unknown as Window;
  expect(await dialogs.open({ title: 'Файл', pick: 'file', window })).toEqual(['/home/anna/a.md']);
  await turn();
  expect(uncaught).not.toHaveBeenCalled();
});
