/*
 * Checks where the Word driver is looked up, for packaged and unpackaged programs.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../../platform/fake/fake-desktop.ts';
import { driverLibrary } from './driver-library.ts';

/**
 * The packaged rows get this override too, so they also prove that it is ignored there: Linux
 * yields null although the variable is set.
 */
const env = { ORVANTA_WORD_DRIVER_DLL: 'C:\\drivers\\word.dll' };

test.each([
  { packaged: true, platform: 'win32', library: join('/resources', 'word', 'Orvanta.WordDriver.dll') },
  { packaged: true, platform: 'linux', library: null },
  { packaged: false, platform: 'win32', library: env.ORVANTA_WORD_DRIVER_DLL },
] as const)('the driver of Word: $platform, packaged $packaged', ({ packaged, platform, library }) => {
  const { application } = createFakeDesktop({ folder: '/resources', packaged });
  expect(driverLibrary('word', application, { platform, env })).toBe(library);
});
