/*
 * Turns a fatal failure into two things: a bug report filed through FailureReports and an event
 * captured by telemetry. Filing comes first, then the capture, whose id is handed to the sending
 * so that the two can be matched. A per-source time stamp holds back repeats, and failures of
 * filing and sending end in the log.
 */
import type { FailureReports, FiledFailure } from '../bug-reports/file-bug-reports.ts';
import type { Logger } from '../log/logger.ts';
import type { TelemetryGate } from '../telemetry/telemetry-gate.ts';

const PAUSE_MS = 5 * 60 * 1000;

/** Where a failure came from that deserves a report of its own. */
export type FatalSource =
  | 'migration'
  | 'bootstrap'
  | 'startup'
  | 'uncaughtException'
  | 'unhandledRejection'
  | 'render-process-gone'
  | 'engine'
  | 'react';

export interface FatalReporterDeps {
  readonly telemetry: Pick<TelemetryGate, 'active' | 'captureFatal'>;
  readonly failures: FailureReports;
  readonly logger: Logger;
  readonly now?: () => number;
}

/** Files a report of a failure; never throws and never waits. `error` is null when the gate has already captured it. */
export type ReportFatal = (source: FatalSource, error: unknown, context?: Readonly<Record<string, unknown>>) => void;

export function createFatalReporter(deps: FatalReporterDeps): ReportFatal {
  const { telemetry, failures, logger, now = () => performance.now() } = deps;
  // Kept per source, so an engine that fails over and over doesn't silence a report from 'react'.
  const reportedAt = new Map<FatalSource, number>();

  const file = (failure: Readonly<Record<string, unknown>>): FiledFailure | null => {
    try {
      return failures.file(failure);
    } catch (error) {
      logger.error('Collecting a fatal bug report failed', { error });
      // Null lets the caller go on to capture the event although there is no bundle.
      return null;
    }
  };

  return (source, error, context = {}) => {
    // Comes before the time is noted, so a failure met while telemetry is inactive doesn't start a
    // pause.
    if (!telemetry.active) return;
    const last = reportedAt.get(source);
    // Compared with undefined because 0 is a valid time. A skipped repeat doesn't renew the stamp,
    // so a steady stream of failures still gets through once every five minutes.
    if (last !== undefined && now() - last < PAUSE_MS) {
      return logger.warn('Skipped a repeat fatal report', { source });
    }
    reportedAt.set(source, now());
    const filed = file({ fatalSource: source, ...context });
    const eventId = error === null ? null : telemetry.captureFatal(error, { source, ...context });
    // Not awaited, so the rejection must be caught here or it would surface as an unhandled one,
    // which is itself a source of fatal reports.
    filed?.send(eventId).catch((failure: unknown) => {
      logger.error('Sending a fatal bug report failed', { error: failure });
    });
  };
}
