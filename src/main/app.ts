import type { Desktop } from '../platform/desktop.ts';
import type { Window } from '../platform/window.ts';
import type { AccountBlock } from './server/account/account-block.ts';
import type { AccountSeat } from './server/account/account-seat.ts';
import type { AccountSeating } from './shell/account/account-seating.ts';
import type { BugReports } from './shell/bug-reports/bug-reports.ts';
import type { Push } from './shell/channels/push.ts';
import type { ApplicationSwitches } from './shell/local-applications/application-switches.ts';
import type { Logger } from './shell/log/logger.ts';
import type { ApplicationMenu } from './shell/menu/application-menu.ts';
import type { ThemeSetting } from './shell/menu/theme-setting.ts';
import type { Neighbours, SeatedAccount } from './shell/neighbours.ts';
import type { Saving } from './shell/saving/saving.ts';
import type { SettingsStore } from './shell/settings/settings-store.ts';
import type { ReportFatal } from './shell/telemetry/fatal-reporter.ts';
import type { UpdateController } from './shell/updates/update-controller.ts';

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
