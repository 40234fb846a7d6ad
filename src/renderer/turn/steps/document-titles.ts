import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { recordsOf } from '../../engine/engine-record.ts';
import { readOnce } from '../../state/unchanged.ts';
import type { MessagePart, MessageRecord } from '../../thread-runtime/thread-message.ts';
import { DOCUMENT_STATUS, SPREADSHEET_STATUS } from './wording/office-tools.ts';
import { baseName, text } from './wording/phrases.ts';

type DocumentTitle = readonly [documentId: string, title: string];

/** What one question about the open documents told of them. */
const titlesOf = readOnce((part: MessagePart): readonly DocumentTitle[] => {
  if (part.type !== 'tool-call' || (part.toolName !== DOCUMENT_STATUS && part.toolName !== SPREADSHEET_STATUS))
    return [];
  return recordsOf(jsonObjectIn(part.result ?? '')?.documents).flatMap((document) => {
    const id = text(document, 'documentId');
    const path = text(document, 'path');
    const title = text(document, 'title') ?? (path && baseName(path));
    return id && title ? [[id, title]] : [];
  });
});

const titlesIn = readOnce((parts: readonly MessagePart[]) => parts.flatMap(titlesOf));

const titlesOfStretch = readOnce((messages: readonly Pick<MessageRecord, 'content'>[]) =>
  messages.flatMap(({ content }) => titlesIn(content)),
);

/** Titles of Office documents by their ids, as an answer's calls told them; the latest one holds. */
export const documentTitles = (parts: readonly MessagePart[]): ReadonlyMap<string, string> => new Map(titlesIn(parts));

/** Whether these messages tell the titles of all documents that their own calls name. */
export function titlesAllDocuments(messages: readonly Pick<MessageRecord, 'content'>[]): boolean {
  const parts = messages.flatMap(({ content }) => content);
  const titles = documentTitles(parts);
  const named = parts.flatMap((part) => (part.type === 'tool-call' && text(part.args, 'documentId')) || []);
  return named.every((id) => titles.has(id));
}

/** The same of a whole thread in stretches, each read once; as a text that changes only when a title does. */
export const threadDocumentTitles = (stretches: readonly (readonly Pick<MessageRecord, 'content'>[])[]): string =>
  JSON.stringify([...new Map(stretches.flatMap(titlesOfStretch))]);

export const parseDocumentTitles = (titles: string): ReadonlyMap<string, string> => new Map(JSON.parse(titles));
