import { NOTE_KIND_MARK, NOTE_LABEL_MARK } from '../../../shared/chat-note-marks.ts';
import { type EngineRecord, recordOf, textOf } from './engine-record.ts';

/** What the application says in the person's place, for instance that a task has begun. */
export interface ChatNote {
  readonly kind: string;
  readonly text: string;
}

export function chatNoteOf(parts: readonly EngineRecord[]): ChatNote | null {
  for (const part of parts) {
    const metadata = part.type === 'text' ? recordOf(part.metadata) : null;
    const kind = textOf(metadata?.[NOTE_KIND_MARK]);
    const text = textOf(part.text);
    if (kind && text !== null) return { kind, text: textOf(metadata?.[NOTE_LABEL_MARK]) || text };
  }
  return null;
}
