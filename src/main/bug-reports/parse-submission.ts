/*
 * Turns an unknown value into a BugReportSubmission by checking the record, then the kind, then
 * the list and each picture in it. The first failed check throws, so one bad picture refuses the
 * whole report. Results are built from named fields, which leaves any extra ones behind.
 */
import {
  BUG_REPORT_IMAGE_MIMES,
  BUG_REPORT_MAX_IMAGE_BYTES,
  BUG_REPORT_MAX_IMAGES,
} from '../../contract/bug-report-limits.ts';
import { bugReportKindSchema, DEFAULT_BUG_REPORT_KIND } from '../../contract/bug-reports.ts';
import { asJsonObject, isJsonObject } from '../../contract/json-object.ts';
import { type BugReportImage, type BugReportSubmission, imageTypeOf } from '../../shared/bug-report-submission.ts';

/** Reads what the report dialog sends; throws when it is no report. */
export function parseSubmission(value: unknown): BugReportSubmission {
  if (!isJsonObject(value)) throw new Error('Bug report submission must be a record');
  // The default replaces only undefined; a null kind goes to the schema as it is.
  const { message, kind = DEFAULT_BUG_REPORT_KIND, images } = value;
  const known = bugReportKindSchema.safeParse(kind);
  if (!known.success) throw new Error('Bug report has an unknown kind');
  return {
    ...(typeof message === 'string' && { message }),
    kind: known.data,
    images: parseImages(images),
  };
}

function parseImages(value: unknown): readonly BugReportImage[] {
  if (value === undefined) return [];
  if (!Array.isArray(value)) throw new Error('Bug report images must be a list');
  // Counted before a single picture is looked at.
  if (value.length > BUG_REPORT_MAX_IMAGES) {
    throw new Error(`A bug report carries at most ${BUG_REPORT_MAX_IMAGES} images`);
  }
  return value.map(parseImage);
}

function parseImage(value: unknown): BugReportImage {
  const { mime: declared, bytes } = asJsonObject(value);
  // Returns the list's own entry, which narrows the unknown value to a supported type.
  const mime = BUG_REPORT_IMAGE_MIMES.find((known) => known === declared);
  if (!mime) throw new Error('Bug report image has an unsupported type');
  if (!(bytes instanceof Uint8Array)) throw new Error('Bug report image bytes are missing');
  if (bytes.length > BUG_REPORT_MAX_IMAGE_BYTES) {
    throw new Error(`Bug report image exceeds ${BUG_REPORT_MAX_IMAGE_BYTES} bytes`);
  }
  // The declared type is only a claim: PNG bytes sent as image/jpeg end here.
  if (imageTypeOf(bytes) !== mime) throw new Error('Bug report image content does not match its type');
  return { mime, bytes };
}
