import { BUG_REPORT_MAX_IMAGE_BYTES, BUG_REPORT_MAX_IMAGES } from '../../../contract/bug-report-limits.ts';
import { imageTypeOf } from '../../../shared/bug-report-submission.ts';
import type { ImageRefusal } from '../../wording/bug-report-wording.ts';

/** A picture that goes with the report. */
export interface ReportImage {
  readonly id: number;
  readonly picture: Blob;
  /** Under it the page shows the picture, until the address is revoked. */
  readonly url: string;
}

interface Admission {
  /** Copies, which stay when their files go. */
  readonly pictures: readonly Blob[];
  /** Why others stay out, each reason once. */
  readonly refusals: readonly ImageRefusal[];
}

const SIGNATURE_BYTES = 12;

/** Somebody may offer a folder full: only what has a place is read whole. */
export async function admitImages(heldCount: number, offered: readonly File[]): Promise<Admission> {
  const starts = await Promise.all(offered.map((file) => readPicture(file.slice(0, SIGNATURE_BYTES))));
  const pictures: Blob[] = [];
  const refusals = new Set<ImageRefusal>();
  for (const [index, file] of offered.entries()) {
    if (!starts[index]) refusals.add('not_image');
    else if (file.size > BUG_REPORT_MAX_IMAGE_BYTES) refusals.add('too_large');
    else if (heldCount + pictures.length >= BUG_REPORT_MAX_IMAGES) refusals.add('too_many');
    else {
      const picture = await readPicture(file);
      if (picture) pictures.push(picture);
      else refusals.add('not_image');
    }
  }
  return { pictures, refusals: [...refusals] };
}

/** A name may lie about what a file is: its first bytes don't. Null when it is no picture. */
async function readPicture(file: Blob): Promise<Blob | null> {
  try {
    const bytes = await file.arrayBuffer();
    const type = imageTypeOf(new Uint8Array(bytes));
    return type && new Blob([bytes], { type });
  } catch {
    // A folder, or a file that is gone.
    return null;
  }
}
