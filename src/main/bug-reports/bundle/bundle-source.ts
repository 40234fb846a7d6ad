import type { BugReportImage } from '../../../shared/bug-report-submission.ts';

/** Filed by the person, or by the program after a failure. */
export type BundleKind = 'manual' | 'automatic';

export interface BundleLimits {
  /** How far back the logs are taken. */
  readonly windowMs: number;
  readonly archiveBytes: number;
}

/** What a report's bundle is made of. */
export interface BundleSource {
  readonly kind: BundleKind;
  readonly now: number;
  readonly logsDir: string;
  /** The engine's own data of the account that reports. */
  readonly engineDataDir?: string | undefined;
  /** Whose lines are taken: everybody's when absent, nobody's own when null. */
  readonly account?: string | null | undefined;
  readonly wordDriverLog?: string | undefined;
  readonly secrets: readonly string[];
  readonly facts?: Readonly<Record<string, unknown>> | undefined;
  readonly images?: readonly BugReportImage[] | undefined;
  readonly limits?: Partial<BundleLimits> | undefined;
}
