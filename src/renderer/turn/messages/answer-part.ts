import { REPORT_SIGNAL_TOOL } from '../../../contract/tool-names.ts';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { durationOf, type EngineRecord, textOf } from './engine-record.ts';
import { toolCallPart } from './tool-call-part.ts';

/** A part of an engine's answer as the thread shows it, or null when there is nothing to show. */
export function answerPart(part: EngineRecord, text = textOf(part.text) ?? ''): MessagePart | null {
  if (part.type === 'tool') return part.tool === REPORT_SIGNAL_TOOL ? null : toolCallPart(part, textOf(part.id) ?? '');
  if (text === '') return null;
  if (part.type === 'text') return { type: 'text', text };
  if (part.type !== 'reasoning') return null;
  const durationMs = durationOf(part.time);
  return { type: 'reasoning', text, ...(durationMs !== null && { durationMs }) };
}
