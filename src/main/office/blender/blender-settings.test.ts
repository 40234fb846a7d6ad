/*
 * Runs the settings wrapper over a plain object in memory: two updates that name one field each
 * must both survive in the stored `blender` entry, and a read before them gives the defaults.
 */
import { expect, test } from 'vitest';
import type { AppSettings } from '../../settings/settings-store.ts';
import { createBlenderSettings } from './blender-settings.ts';

test('choosing where Blender lies leaves its switch as it is', () => {
  let stored: AppSettings = {};
  const blender = createBlenderSettings({
    read: () => stored,
    update: (partial) => (stored = { ...stored, ...partial }),
  });
  expect(blender.read()).toEqual({ enabled: false, executable: null });
  blender.update({ enabled: true });
  blender.update({ executable: 'C:\\Blender\\blender.exe' });
  expect(stored).toEqual({ blender: { enabled: true, executable: 'C:\\Blender\\blender.exe' } });
});
