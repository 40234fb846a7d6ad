import { FILE_ID_PATTERN } from '../../../contract/files.ts';
import { decodeDataUrl } from '../../../shared/data-url.ts';
import { documentEnd } from '../../../shared/document-for-model.ts';
import { readDocumentHead } from '../../../shared/document-head.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';

/** A document that the server has made of its files, as one part of a message. */
export interface MessageDocument {
  /** The part's place in the message. */
  readonly at: number;
  readonly id: string;
  readonly name: string;
  readonly markdown: string;
  readonly fileIds: readonly string[];
}

export function documentsOf(parts: readonly PromptPart[]): readonly MessageDocument[] {
  return parts.flatMap((part, at) => {
    const document = part.type === 'file' && part.mime === 'text/markdown' ? readDocument(part.url) : null;
    return document ? { at, ...document } : [];
  });
}

/** Null for whatever isn't one whole document of files that the server knows. */
function readDocument(url: string): Omit<MessageDocument, 'at'> | null {
  const content = decodeDataUrl(url);
  const text = content ? new TextDecoder().decode(content.bytes) : '';
  const head = readDocumentHead(text);
  if (!head || text[head.length] !== '\n') return null;
  const end = `\n${documentEnd(head.id)}`;
  const markdown = text.slice(head.length + 1, -end.length);
  const isWhole = text.endsWith(end) && head.length + 1 + markdown.length + end.length === text.length;
  const fileIds = head.files.filter((id) => FILE_ID_PATTERN.test(id));
  return isWhole && fileIds.length > 0 ? { id: head.id, name: head.name, markdown, fileIds } : null;
}
