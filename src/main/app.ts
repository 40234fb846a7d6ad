/*
 * Declares one interface and runs nothing. All imports are of types and vanish when compiled, so
 * this module loads none of the subsystems it names and adds no import cycle at run time. The
 * fields are readonly, which keeps code that holds an `App` from swapping a member, though only
 * the type checker enforces it. None is optional, so whoever builds an `App` has to supply them
 * all, and readers need no check for a missing one.
 */
import type { Desktop } from '../platform/desktop.ts';
import type { AccountBlock } from './account/account-block.ts';
import type { AccountSeat } from './account/account-seat.ts';
import type { AccountSeating } from './account/account-seating.ts';
import type { BrowserTabs } from './browser/browser-tabs.ts';
import type { CursorBorder } from './browser/cursor-border.ts';
import type { DashboardExports } from './dashboards/dashboard-exports.ts';
import type { FileDialogs } from './files/file-dialogs.ts';
import type { LibraryCopies } from './files/library-copies.ts';
import type { Logger } from './log/logger.ts';
import type { ApplicationMenu } from './menu/application-menu.ts';
import type { ThemeSetting } from './menu/theme-setting.ts';
import type { OfficeAddins } from './office/addins/office-addins.ts';
import type { ApplicationSwitches } from './office/applications/application-switches.ts';
import type { BlenderApp } from './office/blender/blender-app.ts';
import type { ScriptApprovals } from './office/blender/script-approvals.ts';
import type { OpenDocuments } from './office/open-document-hub.ts';
import type { Reporting } from './reporting/reporting.ts';
import type { ServerLink } from './server/connection/server-link.ts';
import type { SettingsStore } from './settings/settings-store.ts';
import type { UpdateController } from './updates/update-controller.ts';
import type { ProgramWindow } from './window/program-window.ts';
import type { Push } from './window/push-to-page.ts';

/** What lives once in the main process, as the channels of the interface page reach it. */
export interface App {
  readonly desktop: Desktop;
  readonly logger: Logger;
  readonly settings: SettingsStore;
  readonly reporting: Reporting;

  readonly window: ProgramWindow;
  readonly push: Push;
  readonly menu: ApplicationMenu;
  readonly theme: ThemeSetting;
  readonly updates: UpdateController;
  readonly fileDialogs: FileDialogs;
  readonly libraryCopies: LibraryCopies;
  readonly exports: DashboardExports;
  /** Hands a link to the system's own program; false when the system may not open it. */
  openOutside(address: string): boolean;

  readonly serverLink: ServerLink;
  /**
   * The block of an account is no field of its own here: it is the type that the seat is given,
   * and code that needs it goes through the seat.
   */
  readonly accounts: AccountSeat<AccountBlock>;
  readonly seating: AccountSeating;
  /**
   * A plain string, to be read without a call or a wait.
   */
  readonly deviceId: string;

  readonly browserTabs: BrowserTabs;
  readonly cursorBorder: CursorBorder;

  readonly officeAddins: OfficeAddins;
  readonly blender: BlenderApp;
  readonly scriptApprovals: ScriptApprovals;
  readonly applications: ApplicationSwitches;
  readonly openDocuments: OpenDocuments;
}
