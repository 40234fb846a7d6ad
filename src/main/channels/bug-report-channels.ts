/*
 * Connects the two bug report requests to the `bugReports` service and returns its answers
 * unchanged.
 */
import type { App } from '../app.ts';
import type { GroupHandlers } from './register-channels.ts';

export function bugReportHandlers(app: Pick<App, 'bugReports'>): GroupHandlers<'bugReport'> {
  return {
    bugReportSubmit: (submission) => app.bugReports.submit(submission),
    bugReportSave: () => app.bugReports.saveToFile(),
  };
}
