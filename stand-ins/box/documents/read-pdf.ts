import { extractText, getDocumentProxy } from 'unpdf';

/** The text of a PDF, page by page; null when it is none. */
export async function readPdf(bytes: Uint8Array) {
  try {
    // The reader takes the bytes for good.
    const { text } = await extractText(await getDocumentProxy(Uint8Array.from(bytes), { verbosity: 0 }));
    return text.join('\n\n').trim() || ({ refused: 'no_text_layer' } as const);
  } catch (error) {
    const isLocked = error instanceof Error && error.name === 'PasswordException';
    return isLocked ? ({ refused: 'password_protected' } as const) : null;
  }
}
