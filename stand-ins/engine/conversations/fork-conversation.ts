import type { Entry, Message, Part, Session } from './conversation.ts';
import type { Conversations } from './conversations.ts';
import { identifier } from './identifier.ts';

/** A conversation of its own that begins with the messages before the named one, or with all of them. */
export function forkConversation(conversations: Conversations, source: Session, before?: string): Session {
  const entries = conversations.entries(source.id);
  const end = entries.findIndex(({ info }) => info.id === before);
  const { directory, title, metadata } = source;
  return conversations.begin({ directory, title: forkTitle(title), metadata }, (sessionID) =>
    copyInto(sessionID, end === -1 ? entries : entries.slice(0, end)),
  );
}

/** The application recognises a fork by the end of its title, and words it anew. */
function forkTitle(title: string): string {
  const [, base = title, number = '0'] = /^(.*) \(fork #(\d+)\)$/s.exec(title) ?? [];
  return `${base} (fork #${Number(number) + 1})`;
}

function copyInto(sessionID: string, entries: readonly Entry[]): readonly Entry[] {
  const ids = new Map(entries.map(({ info }) => [info.id, identifier('msg')]));
  const idOf = (id: string) => ids.get(id) ?? id;
  const copyMessage = (info: Message): Message => ({
    ...info,
    id: idOf(info.id),
    sessionID,
    ...(info.role === 'assistant' && { parentID: idOf(info.parentID) }),
  });
  const copyPart = (part: Part): Part => ({
    ...part,
    id: identifier('prt'),
    messageID: idOf(part.messageID),
    sessionID,
    ...(part.type === 'compaction' && part.tail_start_id && { tail_start_id: idOf(part.tail_start_id) }),
  });
  return entries.map(({ info, parts }) => ({ info: copyMessage(info), parts: parts.map(copyPart) }));
}
