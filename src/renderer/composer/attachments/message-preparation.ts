import type { SessionRef } from '../../../shared/engine-session.ts';
import type { TablesWait } from '../../../shared/tables-wait.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';

/** Files that left with a message before they were ready. */
export interface DocumentWait {
  readonly names: readonly string[];
  /** The server reads all of them. */
  readonly documents: boolean;
  /** Never fails. */
  readonly settled: Promise<SettledDocuments>;
  /** Ends the waiting, not the reading. */
  cancel(): void;
}

export interface SettledDocuments {
  /** All attachments of the message, each with its text or a note in place of it. */
  readonly ready: readonly Attachment[];
  readonly failed: readonly FailedDocument[];
  /** Why the message can't go at all, for the person. */
  readonly refused?: string;
}

export interface FailedDocument {
  readonly name: string;
  /** For the person. */
  readonly reason: string;
}

/** A message as far as it still waits for its files. */
export interface PreparedMessage {
  readonly session: SessionRef;
  readonly startedAt: number;
  /** Names of the documents that are still being read. */
  readonly filesAwaited: readonly string[] | null;
  /** The server reads all of these. */
  readonly documents: boolean;
  /** The person decides whether the message goes without them. */
  readonly documentsFailed: readonly FailedDocument[] | null;
  /** What the main process waits for. */
  readonly status: TablesWait | null;
}

/** Stands for a message's wait on its files, in the place of a tool call that still runs. */
export const FILE_PREPARATION_TOOL = 'orvanta-file-preparation';

/** The step that shows what a message waits for, in the answer to it. */
export function preparationPart(send: PreparedMessage): ToolCallPart | null {
  const { session, filesAwaited, documents, documentsFailed, status, startedAt } = send;
  const elapsedMs = Date.now() - startedAt;
  if (documentsFailed) return documentsFailedStep(documentsFailed, session.sessionID);
  if (filesAwaited) return preparationStep(filesAwaited, elapsedMs, documents);
  return status && tablesWaitStep(status, elapsedMs, session.sessionID);
}

export function preparationStep(names: readonly string[], elapsedMs: number, documents: boolean): ToolCallPart {
  return step({ names: [...names], seconds: wholeSeconds(elapsedMs), ...(documents && { stage: 'document' }) });
}

/** The person decides whether the message goes without these documents. */
function documentsFailedStep(failed: readonly FailedDocument[], sessionID: string): ToolCallPart {
  return step({ stage: 'document-failed', sessionID, failed: [...failed] });
}

function tablesWaitStep(status: TablesWait, elapsedMs: number, sessionID: string): ToolCallPart {
  return step({ ...status, sessionID, seconds: wholeSeconds(elapsedMs) });
}

function step(args: ToolCallPart['args']): ToolCallPart {
  return { type: 'tool-call', toolCallId: FILE_PREPARATION_TOOL, toolName: FILE_PREPARATION_TOOL, args };
}

const wholeSeconds = (milliseconds: number) => Math.floor(milliseconds / 1000);
