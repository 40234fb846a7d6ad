/*
 * Prints the page behind a session and returns the PDF's bytes: sizes are given in millimetres,
 * sent as the inches Chromium expects, and the answer comes back as base64.
 */
import type { PdfOptions } from '../page.ts';
import type { ProtocolSession } from './protocol.ts';

const MILLIMETRES_PER_INCH = 25.4;
const A4 = { width: 210, height: 297 };
const MARGIN = 10;

export async function printToPdf(session: ProtocolSession, options: PdfOptions = {}): Promise<Uint8Array> {
  // One margin serves all four sides. An explicit 0 is kept; the default 10 becomes about 0.39
  // inches.
  const margin = (options.margin ?? MARGIN) / MILLIMETRES_PER_INCH;
  const { data } = await session.send('Page.printToPDF', {
    landscape: options.landscape ?? false,
    printBackground: options.printBackground ?? false,
    paperWidth: (options.paperWidth ?? A4.width) / MILLIMETRES_PER_INCH,
    paperHeight: (options.paperHeight ?? A4.height) / MILLIMETRES_PER_INCH,
    marginTop: margin,
    marginBottom: margin,
    marginLeft: margin,
    marginRight: margin,
  });
  return Buffer.from(data, 'base64');
}
