import type { Desktop } from '../platform/desktop.ts';
import { createProgramEnd, type ProgramEnd } from './lifetime/program-end.ts';
import type { Logger } from './log/logger.ts';
import { createReporting, type Reporting } from './reporting/reporting.ts';
import type { SettingsStore } from './settings/settings-store.ts';

/** What the program stands on from its first moment. */
export interface Base {
  readonly desktop: Desktop;
  readonly logger: Logger;
  readonly settings: SettingsStore;
  readonly reporting: Reporting;
  readonly end: ProgramEnd;
}

/** Builds what the services stand on, so that every failure can be reported and every quit is orderly. */
export function prepare(desktop: Desktop, settings: SettingsStore, logger: Logger): Base {
  const { application } = desktop;
  const reporting = createReporting({ desktop, settings, logger });
  const end = createProgramEnd({ application, logger });
  end.add('error reporting', reporting.flush);
  return { desktop, logger, settings, reporting, end };
}
