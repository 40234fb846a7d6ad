import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import { chatNoteOf } from './chat-note.ts';
import { gatherAnswer } from './gather-answer.ts';
import { metadataOf } from './message-metadata.ts';
import { createdAt, type HistoryEntry, isPersonMessage, readHistory } from './read-history.ts';
import { userMessage } from './user-message.ts';

/** A session's history as a thread shows it: each message of the person, and the answer to it in one piece. */
export function historyToThreadMessages(entries: readonly unknown[]): readonly MessageRecord[] {
  const messages: MessageRecord[] = [];
  let turn: HistoryEntry[] = [];
  const endTurn = () => {
    const answer = gatherAnswer(turn);
    if (answer) messages.push(answer);
    turn = [];
  };
  for (const entry of readHistory(entries)) {
    if (!isPersonMessage(entry)) {
      turn.push(entry);
      continue;
    }
    endTurn();
    messages.push(personMessage(entry));
  }
  endTurn();
  return messages;
}

function personMessage({ info, parts }: HistoryEntry): MessageRecord {
  const sentAt = createdAt(info);
  const note = chatNoteOf(parts);
  if (!note) return userMessage(parts, sentAt);
  return { role: 'user', content: [{ type: 'text', text: note.text }], ...metadataOf({ note: note.kind, sentAt }) };
}
