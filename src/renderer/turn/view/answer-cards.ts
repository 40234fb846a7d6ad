import { isJsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { isTurnDraft, shownVersion } from '../../dashboards/dashboard-outcome.ts';
import { readOnce } from '../../state/unchanged.ts';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { DOCUMENT_EDIT } from '../steps/wording/office-tools.ts';

/** What the answer changed in one Office document. */
export interface EditResult {
  readonly documentId: string;
  readonly title: string | null;
  readonly changes: number;
  /** In how many batches, each of which can be undone. */
  readonly undos: number;
}

/** The Office documents that an answer changed, each once. */
export function resultCards(parts: readonly MessagePart[], documents: ReadonlyMap<string, string>): EditResult[] {
  const cards = new Map<string, EditResult>();
  for (const { documentId, changes } of parts.flatMap(editReceipt)) {
    const card = cards.get(documentId);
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
  const changes = receipt.applied - comments - (isJsonObject(receipt.exported) ? 1 : 0);
  return changes > 0 ? [{ documentId, changes }] : [];
}

/** A dashboard that the answer shows. */
export interface TurnArtifact {
  readonly key: string;
  readonly artifactId: string;
  readonly version: number;
  readonly title: string;
  readonly unsaved: boolean;
}

/** The dashboards that an answer shows: of drafts the last of each, and none while the answer is being written. */
export function artifactCards(parts: readonly MessagePart[], running: boolean): TurnArtifact[] {
  const shown = parts.flatMap(shownCard);
  const lastDrafts = new Map(shown.flatMap(({ card, draft }) => (draft ? [[card.artifactId, card]] : [])));
  return shown.flatMap(({ card, draft }) =>
    !draft || (!running && lastDrafts.get(card.artifactId) === card) ? card : [],
  );
}

interface ShownCard {
  readonly card: TurnArtifact;
  /** A better one may follow until the answer is finished. */
  readonly draft: boolean;
}

const shownCard = readOnce((part: MessagePart): readonly ShownCard[] => {
  const shown = shownVersion(part);
  if (!shown) return [];
  const { callId, artifactId, version, title, saved } = shown;
  const key = callId || `${artifactId}#${version}`;
  return [{ card: { key, artifactId, version, title, unsaved: saved === false }, draft: isTurnDraft(shown) }];
});
