import type { Desktop } from '../platform/desktop.ts';
import type { Window } from '../platform/window.ts';
import type { AccountBlock } from './account/account-block.ts';
import type { AccountSeat } from './account/account-seat.ts';
import type { AccountSeating } from './account/account-seating.ts';
import type { BugReports } from './bug-reports/bug-reports.ts';
import type { Push } from './channels/push.ts';
import type { Saving } from './files/saving.ts';
import type { Logger } from './log/logger.ts';
import type { ApplicationMenu } from './menu/application-menu.ts';
import type { ThemeSetting } from './menu/theme-setting.ts';
import type { ApplicationSwitches } from './office/applications/application-switches.ts';
import type { SettingsStore } from './settings/settings-store.ts';
import type { Neighbours, SeatedAccount } from './shell/neighbours.ts';
import type { ReportFatal } from './telemetry/fatal-reporter.ts';
import type { UpdateController } from './updates/update-controller.ts';

/**
 * What lives once in the main process. `start` fills it step by step: whoever is given the record reads a member when
 * it is needed, never before, and names the members it needs.
 */
export interface App extends Neighbours {
  readonly accounts: AccountSeat<AccountBlock & SeatedAccount>;
  readonly desktop: Desktop;
  readonly logger: Logger;
  readonly settings: SettingsStore;
  readonly window: Window | null;
  readonly deviceIdentity: string | null;
  readonly theme: ThemeSetting | null;
  readonly menu: ApplicationMenu | null;
  readonly updates: UpdateController | null;
  readonly applications: ApplicationSwitches;
  readonly seating: AccountSeating;
  readonly saving: Saving;
  readonly bugReports: BugReports;
  readonly push: Push;
  /** Shows the main window, wherever it is, and makes a new one where it is gone. */
  revealWindow(): void;
  /** Hands a link to the system's own program; false when the system may not open it. */
  openOutside(address: string): boolean;
  readonly reportFatal: ReportFatal;
}
