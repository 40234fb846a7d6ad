/*
 * Finds the driver file for an Office program. A packaged program takes it from its own resources,
 * on Windows only; an unpackaged one relies on an environment variable alone, whatever the
 * platform.
 */
import { join } from 'node:path';
import type { Application } from '../../../platform/application/application.ts';
import type { OfficeAddins } from './office-addins.ts';

/**
 * The keys double as folder names under the resources, so 'word' leads to
 * word/Orvanta.WordDriver.dll.
 */
export const DRIVER_LIBRARIES = {
  word: { library: 'Orvanta.WordDriver.dll', override: 'ORVANTA_WORD_DRIVER_DLL' },
  excel: { library: 'Orvanta.ExcelDriver.dll', override: 'ORVANTA_EXCEL_DRIVER_DLL' },
  powerpoint: { library: 'Orvanta.PowerPointDriver.dll', override: 'ORVANTA_POWERPOINT_DRIVER_DLL' },
} as const satisfies Record<keyof OfficeAddins, unknown>;

/** The library that an Office program loads to reach us, or null where there is none. */
export function driverLibrary(
  program: keyof OfficeAddins,
  { packaged, paths }: Pick<Application, 'packaged' | 'paths'>,
  { platform, env }: Pick<NodeJS.Process, 'platform' | 'env'> = process,
): string | null {
  const { library, override } = DRIVER_LIBRARIES[program];
  // An empty variable counts as unset, hence || and not ??.
  if (!packaged) return env[override] || null;
  return platform === 'win32' ? join(paths.resources, program, library) : null;
}
