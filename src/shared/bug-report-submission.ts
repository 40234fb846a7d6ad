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

const SIGNATURES: readonly (readonly [BugReportImage['mime'], readonly (readonly [at: number, text: string])[]])[] = [
  ['image/png', [[0, '\x89PNG\r\n\x1a\n']]],
  ['image/jpeg', [[0, '\xff\xd8\xff']]],
  ['image/gif', [[0, 'GIF87a']]],
  ['image/gif', [[0, 'GIF89a']]],
  [
    'image/webp',
    [
      [0, 'RIFF'],
      [8, 'WEBP'],
    ],
  ],
];

/** What kind of picture the bytes are, whatever their file is called. */
export function imageTypeOf(bytes: Uint8Array): BugReportImage['mime'] | null {
  const start = String.fromCharCode(...bytes.subarray(0, 12));
  return SIGNATURES.find(([, marks]) => marks.every(([at, text]) => start.startsWith(text, at)))?.[0] ?? null;
}
