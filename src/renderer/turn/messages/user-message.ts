/*
 * Turns the parts of one engine message into a user record: its typed text joined into a single
 * part, any attachments, and metadata with the skills and the time.
 */
import { parseSkillDirective } from '../../composer/skills/skill-directive.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import { type EngineRecord, textOf } from './engine-record.ts';
import { attachmentOf } from './history-attachment.ts';
import { metadataOf } from './message-metadata.ts';

/** A question as the person asked it, without what programs have put beside their words. */
export function userMessage(parts: readonly EngineRecord[], sentAt: number | null): MessageRecord {
  const texts = parts.flatMap(({ type, text, synthetic }) =>
    type === 'text' && synthetic !== true ? [textOf(text) ?? ''] : [],
  );
  // A directive is looked for in the first text alone; once found, that whole text is left out, so
  // a directive followed by "Hi" leaves "Hi".
  const skills = parseSkillDirective(texts[0] ?? '');
  const attachments = parts.flatMap((part, position) => attachmentOf(part, position) ?? []);
  return {
    role: 'user',
    content: [{ type: 'text', text: texts.slice(skills ? 1 : 0).join('') }],
    ...(attachments.length > 0 && { attachments }),
    ...metadataOf({ skills, sentAt }),
  };
}
