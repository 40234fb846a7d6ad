import type { DocumentForModel } from '../../../shared/document-for-model.ts';
import { documentFromModel } from '../../../shared/document-from-model.ts';
import { MARKDOWN_MIME, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';

/** A document that the server has made of its files, as one part of a message. */
export interface MessageDocument extends DocumentForModel {
  /** The part's place in the message. */
  readonly at: number;
}

export function documentsOf(parts: readonly PromptPart[]): readonly MessageDocument[] {
  return parts.flatMap((part, at) => {
    const document = part.type === 'file' && part.mime === MARKDOWN_MIME ? readDocument(part.url) : null;
    return document ? { at, ...document } : [];
  });
}

/** Null for whatever isn't one whole document of files that the server knows. */
function readDocument(url: string): DocumentForModel | null {
  const document = documentFromModel(markdownOfDataUrl(url) ?? '');
  return document && document.fileIds.length > 0 ? document : null;
}
