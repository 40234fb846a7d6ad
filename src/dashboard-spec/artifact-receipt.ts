import { asJsonObject, isJsonObject } from '../contract/json-object.ts';
import { SHOW_ARTIFACT } from '../contract/tool-names.ts';
import { completedCalls } from '../shared/completed-calls.ts';
import type { EngineMessage } from '../shared/engine-session.ts';

/** Where the metadata of a call keep what the readers below find. */
export const ARTIFACT_METADATA = 'artifact';
export const ARTIFACT_SOURCES_METADATA = 'artifactSources';
export const ARTIFACT_ATTEMPTS_METADATA = 'artifactAttempts';
const ARTIFACT_SPEC_METADATA = 'artifactSpec';

export const ARTIFACT_ID_PATTERN = /^[A-Za-z0-9_-]{1,64}$/;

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
  const { artifactId, version, title, saved } = asJsonObject(asJsonObject(metadata)[ARTIFACT_METADATA]);
  if (typeof artifactId !== 'string' || !ARTIFACT_ID_PATTERN.test(artifactId) || typeof title !== 'string') return null;
  if (typeof version !== 'number' || !Number.isInteger(version) || version < 1) return null;
  if (saved === undefined) return { artifactId, version, title };
  return typeof saved === 'boolean' ? { artifactId, version, title, saved } : null;
}

/** A refused call that came before the shown version, with what was wrong. */
export interface ArtifactAttempt {
  readonly reasons: readonly string[];
}

export function readArtifactAttempts(metadata: unknown): readonly ArtifactAttempt[] {
  const attempts = asJsonObject(metadata)[ARTIFACT_ATTEMPTS_METADATA];
  return (Array.isArray(attempts) ? attempts : []).flatMap((attempt: unknown) =>
    isJsonObject(attempt) && Array.isArray(attempt.reasons)
      ? [{ reasons: attempt.reasons.filter((reason: unknown) => typeof reason === 'string') }]
      : [],
  );
}

/** The dashboard as a call has shown it: a record, or the model's text of it. */
export const shownSpecOf = (args: unknown, metadata: unknown): unknown =>
  asJsonObject(metadata)[ARTIFACT_SPEC_METADATA] ?? asJsonObject(args).spec;

/** Of all dashboards that a chat has shown, in their order. */
export function historyReceipts(history: readonly EngineMessage[]): readonly ArtifactReceipt[] {
  return completedCalls(history, SHOW_ARTIFACT).flatMap(({ metadata }) => readArtifactReceipt(metadata) ?? []);
}

/** The sources of a dashboard as they were last confirmed. */
export function historySources(history: readonly EngineMessage[], artifactId: string): readonly unknown[] {
  let latest: { readonly version: number; readonly sources: readonly unknown[] } = { version: 0, sources: [] };
  for (const { metadata } of completedCalls(history, SHOW_ARTIFACT)) {
    const receipt = readArtifactReceipt(metadata);
    const sources = asJsonObject(metadata)[ARTIFACT_SOURCES_METADATA];
    if (receipt?.artifactId !== artifactId || !Array.isArray(sources) || receipt.version < latest.version) continue;
    latest = { version: receipt.version, sources };
  }
  return latest.sources;
}
