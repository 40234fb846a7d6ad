import { z } from 'zod';
import type { CheckpointPart } from '../../../src/contract/checkpoint.ts';
import { msTimestamp } from '../../../src/contract/fields.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import {
  TRANSCRIPT_MATCH_END,
  TRANSCRIPT_MATCH_START,
  transcriptRoles,
} from '../../../src/contract/transcript-search.ts';

const moment = msTimestamp.nullable().catch(null);
const messageSchema = z.object({
  role: z.enum(transcriptRoles).nullable().catch(null),
  /** True on the model's own summary of a long chat. */
  summary: z.unknown().optional(),
  time: z.object({ created: moment, completed: moment }).catch({ created: null, completed: null }),
});
const textSchema = z.object({ type: z.literal('text'), text: z.string(), synthetic: z.literal(false).optional() });

/** A message as its table keeps it, with its parts in their order. */
export function messageColumns(info: JsonObject, parts: readonly CheckpointPart[]) {
  const { role, summary, time } = messageSchema.parse(info);
  const inOrder = parts.toSorted((one, other) => (one.ordinal ?? 0) - (other.ordinal ?? 0)).map(({ raw }) => raw);
  return {
    removed: 0,
    part_count: parts.length,
    role,
    created_ms: time.created,
    turn_ms: role === 'assistant' ? (time.completed ?? time.created) : null,
    text: role === null || summary === true ? '' : inOrder.map(writtenText).filter(Boolean).join('\n'),
    info: JSON.stringify(info),
    parts: JSON.stringify(inOrder),
  };
}

/** What a reader of the chat sees as its text. */
function writtenText(part: JsonObject): string {
  const text = textSchema.safeParse(part).data?.text ?? '';
  return text.normalize('NFC').replaceAll(TRANSCRIPT_MATCH_START, '').replaceAll(TRANSCRIPT_MATCH_END, '');
}
