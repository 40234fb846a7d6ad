import type { TablesWait } from '../../../shared/tables-wait.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { FailedDocument } from './document-wait.ts';

/** Stands for a message's wait on its files, in the place of a tool call that still runs. */
export const FILE_PREPARATION_TOOL = 'orvanta-file-preparation';

export function preparationStep(names: readonly string[], elapsedMs: number, documents: boolean): ToolCallPart {
  return step({ names: [...names], seconds: wholeSeconds(elapsedMs), ...(documents && { stage: 'document' }) });
}

/** The person decides whether the message goes without these documents. */
export function documentsFailedStep(failed: readonly FailedDocument[], sessionID: string): ToolCallPart {
  return step({ stage: 'document-failed', sessionID, failed: [...failed] });
}

export function tablesWaitStep(status: TablesWait, elapsedMs: number, sessionID: string): ToolCallPart {
  return step({ ...status, sessionID, seconds: wholeSeconds(elapsedMs) });
}

function step(args: ToolCallPart['args']): ToolCallPart {
  return { type: 'tool-call', toolCallId: FILE_PREPARATION_TOOL, toolName: FILE_PREPARATION_TOOL, args };
}

const wholeSeconds = (milliseconds: number) => Math.floor(milliseconds / 1000);
