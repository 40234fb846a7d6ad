import { join } from 'node:path';
import type { Desktop } from '../platform/desktop.ts';
import { createProgramEnd, type ProgramEnd } from './lifetime/program-end.ts';
import type { Logger } from './log/logger.ts';
import { createSettingsStore, SETTINGS_FILE_NAME, type SettingsStore } from './settings/settings-store.ts';
import { createReporting, type Reporting } from './telemetry/reporting.ts';

/** What the program stands on from its first moment. */
export interface Base {
  readonly desktop: Desktop;
  readonly logger: Logger;
  readonly settings: SettingsStore;
  readonly reporting: Reporting;
  readonly end: ProgramEnd;
}

/** Builds what must stand before anything else, so that every failure can be reported and every quit is orderly. */
export function prepare(desktop: Desktop, logger: Logger): Base {
  const { application } = desktop;
  const settings = createSettingsStore({ file: join(application.paths.data, SETTINGS_FILE_NAME), logger });
  const reporting = createReporting({ desktop, settings, logger });
  const end = createProgramEnd({ application, logger });
  end.add('error reporting', reporting.flush);
  return { desktop, logger, settings, reporting, end };
}
