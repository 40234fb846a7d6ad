import type { Application } from '../../platform/application/application.ts';
import type { Page } from '../../platform/page.ts';
import { escapeHtml } from '../../shared/escape-html.ts';
import { jsonPieces } from '../server/sync/json-pieces.ts';
import { unlessAborted } from '../time/clock.ts';

const MILLIMETRES_PER_INCH = 25.4;
const PIXELS_PER_INCH = 96;
const A4 = { width: 210, height: 297 };
const MARGINS = { top: 10, right: 10, bottom: 14, left: 10 };
/** The printable width of a sheet that lies on its side. */
const PRINT_WIDTH_PX = Math.floor(
  ((A4.height - MARGINS.left - MARGINS.right) / MILLIMETRES_PER_INCH) * PIXELS_PER_INCH,
);
const PRINT_HEIGHT_PX = 800;

export class PrintFailed extends Error {
  override readonly name = 'PrintFailed';
}

export interface PrintJob {
  readonly spec: unknown;
  /** Stands at the foot of every sheet. */
  readonly footer: string;
}

/** However long the dashboard is; fails with the signal's reason once that is aborted. */
export type PrintPicture = (job: PrintJob, stopped: AbortSignal) => Promise<Uint8Array>;

/** Opens the print page without a window. */
export type OpenPrintPage = (size: { readonly width: number; readonly height: number }) => Page;

interface PicturePrinterDeps {
  readonly openPage: OpenPrintPage;
  readonly onPageGone: Application['onPageGone'];
}

/** Draws dashboards on pages that nobody sees, one for each, and prints them to PDF. */
export function createPicturePrinter({ openPage, onPageGone }: PicturePrinterDeps): PrintPicture {
  return async (job, stopped) => {
    stopped.throwIfAborted();
    const page = openPage({ width: PRINT_WIDTH_PX, height: PRINT_HEIGHT_PX });
    const lost = new AbortController();
    const stopListening = onPageGone(({ page: gone, reason }) => {
      if (gone === page) lost.abort(new PrintFailed(`The print page is gone: ${reason}`));
    });
    try {
      return await unlessAborted(stopped, unlessAborted(lost.signal, draw(page, job)));
    } finally {
      stopListening();
      page.destroy();
    }
  };
}

async function draw(page: Page, { spec, footer }: PrintJob): Promise<Uint8Array> {
  await new Promise<void>((resolve) => page.onLoaded(resolve));
  // The window may be dark; paper isn't.
  page.setColourScheme('light');
  if ((await page.call('orvantaPrint', jsonPieces({ spec }))) !== true) {
    throw new PrintFailed('The print page did not draw the picture');
  }
  return page.printToPdf({
    landscape: true,
    paperWidth: A4.width,
    paperHeight: A4.height,
    margins: MARGINS,
    printBackground: true,
    footer: footerTemplate(footer),
  });
}

/** Chromium draws it apart from the page, without its styles. */
function footerTemplate(text: string): string {
  const style = [
    'box-sizing: border-box; width: 100%; padding: 0 10mm; display: flex; justify-content: space-between; gap: 12px',
    'font-family: sans-serif; font-size: 8px; color: #6b655e',
  ].join('; ');
  const pages = '<span class="pageNumber"></span> / <span class="totalPages"></span>';
  return `<div style="${style}"><span>${escapeHtml(text)}</span><span>${pages}</span></div>`;
}
