/*
 * Gives the profile and the wording by which shared office code speaks of Word, and the schema
 * entry for the argument that names a document.
 */
import { DOCUMENT_PROFILE } from '../../../contract/document-driver.ts';
import type { OfficeProgram } from '../hub/office-program.ts';

export const WORD: OfficeProgram = {
  profile: DOCUMENT_PROFILE,
  application: 'Word',
  editor: 'the editor',
  document: 'document',
  statusTool: 'document_status',
  busyWith: 'showing a dialog',
  reread: 'the document again',
};

/** The argument that names a document. */
export const DOCUMENT_ID = {
  type: 'string',
  description: 'Document id from document_status. Required: there is no implicit active document.',
};
