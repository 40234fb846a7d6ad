import type { AccountPaths } from '../data-folder/account-paths.ts';
import type { BugReportQueue } from './bug-report-queue.ts';

/** An account as far as reports concern it. */
export interface ReportOwner {
  readonly userId: string;
  readonly paths: AccountPaths;
  readonly bugReports: BugReportQueue;
}

export interface ReportRouteDeps {
  /** For reports of nobody known. */
  readonly deviceQueue: BugReportQueue;
  readonly accounts: {
    current(): ReportOwner | null;
    active(): ReportOwner | null;
  };
}

/** Under whose name a report is filed, and when it may be sent. */
export interface ReportRoute {
  owner(): ReportOwner | null;
  queue(): BugReportQueue;
  /** With another person's session a report would be sent in the wrong name. */
  mayLeave(owner: ReportOwner | null): boolean;
  /** Whose reports can be sent now; null is the device. */
  senders(): readonly (ReportOwner | null)[];
  queueOf(owner: ReportOwner | null): BugReportQueue;
  /** A person who has signed out meanwhile still reports in their own name. */
  seated(owner: ReportOwner): void;
  /** The same for who was signed in when the program last ran. */
  remember(owner: ReportOwner): void;
}

export function createReportRoute({ deviceQueue, accounts }: ReportRouteDeps): ReportRoute {
  let lastSeated: ReportOwner | null = null;
  let remembered: ReportOwner | null = null;
  const owner = () => accounts.current() ?? lastSeated ?? remembered;
  const queueOf = (of: ReportOwner | null) => of?.bugReports ?? deviceQueue;
  return {
    owner,
    queue: () => queueOf(owner()),
    mayLeave: (of) => of === null || accounts.active()?.userId === of.userId,
    senders() {
      const active = accounts.active();
      return active ? [null, active] : [null];
    },
    queueOf,
    seated(of) {
      lastSeated = of;
    },
    remember(of) {
      remembered = of;
    },
  };
}
