import { DOCUMENT_PROFILE } from '../../../contract/document-driver.ts';
import type { DocumentRegistry, LocatedDocument } from '../hub/document-registry.ts';
import { type ApplicationNames, refusalAnswer } from '../hub/tool-answer.ts';

export const WORD: ApplicationNames = { application: 'Word', editor: 'the editor', statusTool: 'document_status' };

/** The argument that names a document. */
export const DOCUMENT_ID = {
  type: 'string',
  description: 'Document id from document_status. Required: there is no implicit active document.',
};

/** Null also for what is open in another program. */
export function locateDocument(registry: DocumentRegistry, documentId: string): LocatedDocument | null {
  const { documents } = registry.snapshot(DOCUMENT_PROFILE);
  return documents.some((open) => open.documentId === documentId) ? registry.locate(documentId) : null;
}

export const notOpen = (documentId: string) =>
  refusalAnswer('document_not_found', `No open document ${documentId}. Call document_status for the current ids.`);
