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

/** A file as far as its place in a report depends on it. */
export interface OfferedImage {
  readonly size: number;
  /** Its bytes, which stay when the file goes; null when it is no picture. */
  readonly picture: Blob | null;
}

/** A name may lie about what a file is: its first bytes don't. */
export async function readOffered(file: File): Promise<OfferedImage> {
  const { size } = file;
  try {
    const bytes = await file.slice(0, BUG_REPORT_MAX_IMAGE_BYTES).arrayBuffer();
    const type = imageTypeOf(new Uint8Array(bytes));
    return { size, picture: type && new Blob([bytes], { type }) };
  } catch {
    // A folder, or a file that is gone.
    return { size, picture: null };
  }
}

interface Admission {
  readonly pictures: readonly Blob[];
  /** Why others stay out, each reason once. */
  readonly refusals: readonly ImageRefusal[];
}

export function admitImages(heldCount: number, offered: readonly OfferedImage[]): Admission {
  const pictures: Blob[] = [];
  const refusals = new Set<ImageRefusal>();
  for (const { size, picture } of offered) {
    if (!picture) refusals.add('not_image');
    else if (size > BUG_REPORT_MAX_IMAGE_BYTES) refusals.add('too_large');
    else if (heldCount + pictures.length >= BUG_REPORT_MAX_IMAGES) refusals.add('too_many');
    else pictures.push(picture);
  }
  return { pictures, refusals: [...refusals] };
}
