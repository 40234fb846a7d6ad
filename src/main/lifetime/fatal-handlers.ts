/*
 * Turns faults nobody caught, and the loss of the interface page, into a log entry and a fatal
 * report. The handlers do nothing else, so the process stays up after each of them.
 */
import type { Application } from '../../platform/application/application.ts';
import type { Page } from '../../platform/page.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { ReportFatal } from '../reporting/fatal-reporter.ts';

interface Reporters {
  readonly logger: Logger;
  readonly reportFatal: ReportFatal;
}

/** A fault that nobody caught is told, and the program goes on. */
export function installFatalHandlers({ logger, reportFatal }: Reporters): void {
  // Node ends the process at an uncaught exception unless there is a listener, so this
  // registration is what keeps the program going.
  process.on('uncaughtException', (error) => {
    logger.error('Uncaught exception in main', { error });
    // The reporter gets null; the error itself goes to the logger alone.
    reportFatal('uncaughtException', null);
  });
  process.on('unhandledRejection', (error) => {
    logger.error('Unhandled rejection in main', { error });
    reportFatal('unhandledRejection', null);
  });
}

/** The interface page alone; what happens to others is the browser's. */
export function reportLostPage(
  application: Pick<Application, 'onPageGone'>,
  interfacePage: () => Page | null,
  { logger, reportFatal }: Reporters,
): void {
  application.onPageGone(({ page, reason, exitCode, cause }) => {
    // Asked at each event, since the interface page may have changed after registration. While
    // there is none, no page matches.
    if (page !== interfacePage()) return;
    const details = { reason, exitCode };
    if (reason === 'clean-exit') return logger.info('Renderer process exited cleanly', details);
    logger.error('Renderer process gone', { ...details, ...(cause !== undefined && { cause: messageOf(cause) }) });
    reportFatal('render-process-gone', new Error(`render-process-gone: ${reason}`), details);
  });
}
