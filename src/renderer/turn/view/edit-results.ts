/*
 * Finds the tool calls of an answer that edited Office documents and adds them up into one card
 * per document, with the number of changes and of batches.
 */
import { isJsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { DOCUMENT_EDIT } from '../steps/wording/office-tools.ts';
import type { EditResult } from './turn-view.ts';

/** The Office documents that an answer changed, each once. */
export function resultCards(parts: readonly MessagePart[], documents: ReadonlyMap<string, string>): EditResult[] {
  // A Map keeps the place of a key that is set again, so cards stand in the order of each
  // document's first counted batch.
  const cards = new Map<string, EditResult>();
  for (const { documentId, changes } of parts.flatMap(editReceipt)) {
    const card = cards.get(documentId);
    // Batches of 3 and 2 changes to one document give changes 5 and undos 2.
    cards.set(documentId, {
      documentId,
      title: documents.get(documentId) ?? null,
      changes: (card?.changes ?? 0) + changes,
      undos: (card?.undos ?? 0) + 1,
    });
  }
  return [...cards.values()];
}

/** What a batch of edits changed in the text itself: its comments and its export to a file don't count. */
function editReceipt(part: MessagePart): Pick<EditResult, 'documentId' | 'changes'>[] {
  if (part.type !== 'tool-call' || part.toolName !== DOCUMENT_EDIT || part.isError) return [];
  const receipt = jsonObjectIn(part.result ?? '');
  const documentId = receipt?.documentId ?? part.args.documentId;
  if (receipt?.status !== 'applied' || typeof documentId !== 'string' || typeof receipt.applied !== 'number') return [];
  const comments = Array.isArray(receipt.comments) ? receipt.comments.length : 0;
  // With 5 applied, 2 comments and an export, 2 changes remain. At zero the batch is dropped, so
  // it doesn't raise undos either.
  const changes = receipt.applied - comments - (isJsonObject(receipt.exported) ? 1 : 0);
  return changes > 0 ? [{ documentId, changes }] : [];
}
