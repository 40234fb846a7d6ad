import { BLENDER_RUN_PYTHON } from '../../contract/tool-names.ts';
import type { EngineMessage, SessionRef } from '../../shared/engine-session.ts';
import { recordOf, textOf } from '../engine/engine-record.ts';
import { readHistoryEnd } from '../turn/messages/history-end.ts';
import type { PermissionRequest } from './permission-request.ts';

/** The engine may ask a moment before the call stands in the chat. */
const SCRIPT_ATTEMPTS = 5;
const SCRIPT_RETRY_MS = 300;

export type ScriptCall = Required<Pick<PermissionRequest, 'messageID' | 'callID'>>;

/** The script that a waiting call is to run in Blender; null when it can't be found out for certain. */
export async function readScriptText(session: SessionRef, call: ScriptCall): Promise<string | null> {
  for (let attempt = 0; attempt < SCRIPT_ATTEMPTS; attempt += 1) {
    if (attempt > 0) await new Promise((resolve) => setTimeout(resolve, SCRIPT_RETRY_MS));
    const history = await readHistoryEnd(session, (entries) => scriptOf(entries, call) !== null);
    const code = history.ok ? scriptOf(history.value.entries, call) : null;
    if (code !== null) return code;
  }
  return null;
}

function scriptOf(entries: readonly EngineMessage[], { messageID, callID }: ScriptCall): string | null {
  const parts = entries.flatMap((entry) => entry.parts);
  const codes = parts
    .filter((part) => part.tool === BLENDER_RUN_PYTHON && part.messageID === messageID && part.callID === callID)
    .map((part) => textOf(recordOf(recordOf(part.state)?.input)?.code) || null);
  const [code = null, ...others] = new Set(codes.filter((found) => found !== null));
  return others.length === 0 ? code : null;
}
