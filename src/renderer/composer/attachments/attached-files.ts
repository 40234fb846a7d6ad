import { bridge } from '../../page-bridge.ts';
import { type AttachedDocuments, createAttachedDocuments } from './attached-documents.ts';
import { type AttachedPictures, createAttachedPictures } from './attached-pictures.ts';
import { KNOWN_DOCUMENT_MIMES } from './file-types.ts';

/** What all chats of a signed-in person share about the files that they attach. */
export interface AttachedFiles {
  readonly documents: AttachedDocuments;
  readonly pictures: AttachedPictures;
  /** The media types that the server makes text of. */
  convertible(): readonly string[];
  /** Asks the server for them; without an answer the last ones still hold. */
  refresh(): Promise<void>;
}

export function createAttachedFiles(): AttachedFiles {
  let convertible: readonly string[] = KNOWN_DOCUMENT_MIMES;
  const documents = createAttachedDocuments();
  const pictures = createAttachedPictures();
  return {
    documents,
    pictures,
    convertible: () => convertible,
    async refresh() {
      const mimes = await bridge().chat.convertibleDocuments();
      if (mimes.ok) convertible = mimes.value;
    },
  };
}
