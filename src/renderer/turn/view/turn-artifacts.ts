import { isTurnDraft, shownVersion } from '../../dashboards/shown-version.ts';
import { readOnce } from '../../state/read-once.ts';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import type { TurnArtifact } from './turn-view.ts';

interface ShownCard {
  readonly card: TurnArtifact;
  /** A better one may follow until the answer is finished. */
  readonly draft: boolean;
}

/** The dashboards that an answer shows: of drafts the last of each, and none while the answer is being written. */
export function artifactCards(parts: readonly MessagePart[], running: boolean): TurnArtifact[] {
  const shown = parts.flatMap(shownCard);
  const lastDrafts = new Map(shown.flatMap(({ card, draft }) => (draft ? [[card.artifactId, card]] : [])));
  return shown.flatMap(({ card, draft }) =>
    !draft || (!running && lastDrafts.get(card.artifactId) === card) ? card : [],
  );
}

const shownCard = readOnce((part: MessagePart): readonly ShownCard[] => {
  const shown = shownVersion(part);
  if (!shown) return [];
  const { callId, artifactId, version, title, saved } = shown;
  const key = callId || `${artifactId}#${version}`;
  return [{ card: { key, artifactId, version, title, unsaved: saved === false }, draft: isTurnDraft(shown) }];
});
