import type { BUG_REPORT_IMAGE_MIMES } from '../contract/bug-report-limits.ts';
import type { BugReportKind } from '../contract/bug-reports.ts';

export interface BugReportImage {
  readonly mime: (typeof BUG_REPORT_IMAGE_MIMES)[number];
  readonly bytes: Uint8Array;
}

export interface BugReportSubmission {
  readonly message?: string | undefined;
  readonly kind: BugReportKind;
  readonly images: readonly BugReportImage[];
}

/** "queued" is no failure: the report lies on the disk and goes out by itself. */
export type BugReportOutcome = { readonly state: 'sent'; readonly code: string } | { readonly state: 'queued' };
