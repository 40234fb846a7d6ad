import { asJsonObject, isJsonObject } from '../contract/json-object.ts';

const ARTIFACT_ID = /^[A-Za-z0-9_-]{1,64}$/;

/** Stays in the chat's history for each version of a dashboard that was shown. */
export interface ArtifactReceipt {
  readonly artifactId: string;
  readonly version: number;
  readonly title: string;
  /** Whether the server has this version; absent in old chats. */
  readonly saved?: boolean;
}

/** The receipt in the metadata of a call; null unless the call has shown a dashboard. */
export function readArtifactReceipt(metadata: unknown): ArtifactReceipt | null {
  const { artifactId, version, title, saved } = asJsonObject(asJsonObject(metadata).artifact);
  if (typeof artifactId !== 'string' || !ARTIFACT_ID.test(artifactId) || typeof title !== 'string') return null;
  if (typeof version !== 'number' || !Number.isInteger(version) || version < 1) return null;
  if (saved === undefined) return { artifactId, version, title };
  return typeof saved === 'boolean' ? { artifactId, version, title, saved } : null;
}

/** A refused call that came before the shown version, with what was wrong. */
export interface ArtifactAttempt {
  readonly reasons: readonly string[];
}

export function readArtifactAttempts(metadata: unknown): readonly ArtifactAttempt[] {
  const { artifactAttempts } = asJsonObject(metadata);
  return (Array.isArray(artifactAttempts) ? artifactAttempts : []).flatMap((attempt: unknown) =>
    isJsonObject(attempt) && Array.isArray(attempt.reasons)
      ? [{ reasons: attempt.reasons.filter((reason: unknown) => typeof reason === 'string') }]
      : [],
  );
}

/** The dashboard as a call has shown it: a record, or the model's text of it. */
export const shownSpecOf = (args: unknown, metadata: unknown): unknown =>
  asJsonObject(metadata).artifactSpec ?? asJsonObject(args).spec;
