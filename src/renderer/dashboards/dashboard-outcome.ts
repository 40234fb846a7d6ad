import { SHOW_ARTIFACT } from '../../contract/tool-names.ts';
import {
  type ArtifactAttempt,
  type ArtifactReceipt,
  readArtifactAttempts,
  readArtifactReceipt,
  shownSpecOf,
} from '../../dashboard-spec/artifact-receipt.ts';
import { writtenSpec } from '../../dashboard-spec/input/read-spec-input.ts';
import type { MessagePart } from '../thread-runtime/thread-message.ts';

/** One version of a dashboard, as a call in the chat has shown it. */
export interface ShownVersion extends ArtifactReceipt {
  readonly callId: string;
  readonly spec: unknown;
  /** What was refused before it; absent when it was built at once. */
  readonly attempts?: readonly ArtifactAttempt[];
}

export function shownVersion(part: MessagePart): ShownVersion | null {
  if (part.type !== 'tool-call' || part.toolName !== SHOW_ARTIFACT || part.isError) return null;
  const metadata = part.artifact?.metadata;
  const receipt = readArtifactReceipt(metadata);
  if (!receipt) return null;
  const attempts = readArtifactAttempts(metadata);
  return {
    ...receipt,
    callId: part.toolCallId,
    spec: shownSpecOf(part.args, metadata),
    ...(attempts.length > 0 && { attempts }),
  };
}

/** Until its turn ends, a version of this kind may still be replaced by a better one. */
export const isTurnDraft = ({ spec }: ShownVersion): boolean => writtenSpec(spec).version === 2;
