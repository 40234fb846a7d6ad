/*
 * Reads back the text that documentForModel writes, but leaves the body's "&lt;" as it stands.
 */
import { FILE_ID_PATTERN } from '../contract/file-id.ts';
import { type DocumentForModel, documentEnd } from './document-for-model.ts';
import { readDocumentHead } from './document-head.ts';

/** Null for a text that isn't one whole document. */
export function documentFromModel(text: string): DocumentForModel | null {
  const head = readDocumentHead(text);
  if (!head || text[head.length] !== '\n') return null;
  const start = head.length + 1;
  const end = `\n${documentEnd(head.id)}`;
  // The line ends after the head and before the end tag must be two: with one shared between them,
  // the slice bounds would cross.
  if (!text.endsWith(end) || start + end.length > text.length) return null;
  const fileIds = head.files.filter((id) => FILE_ID_PATTERN.test(id));
  return { id: head.id, name: head.name, markdown: text.slice(start, -end.length), fileIds };
}
