/*
 * Turns a file part of a stored message back into the attachment that the thread shows. The MIME
 * type picks the shape: image, plain file or document, and markdown is unwrapped so that the
 * document and the file ids it names come apart.
 */
import { documentFromModel } from '../../../shared/document-from-model.ts';
import { MARKDOWN_MIME, markdownDataUrl, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import type { AttachmentFacts } from '../../composer/attachment-facts.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { type EngineRecord, textOf } from './engine-record.ts';

/** A file of a message, as it was attached. Null for one that doesn't travel with the message itself. */
export function attachmentOf(part: EngineRecord, position: number): (Attachment & AttachmentFacts) | null {
  const url = part.type === 'file' ? textOf(part.url) : null;
  // Parts that aren't files have a null url here and leave by the same return.
  if (!url?.startsWith('data:')) return null;
  const name = textOf(part.filename) || 'файл';
  const contentType = textOf(part.mime) || 'application/octet-stream';
  // The position stands in for a lacking id, so that two such files of one message still differ.
  const file = {
    id: textOf(part.id) || `history-file-${position}`,
    name,
    contentType,
    status: { type: 'complete' },
  } as const;
  if (contentType.startsWith('image/')) {
    return { ...file, type: 'image', content: [{ type: 'image', image: url, filename: name }] };
  }
  const contentOf = (data: string) => [{ type: 'file', data, mimeType: contentType, filename: name }] as const;
  if (contentType !== MARKDOWN_MIME) return { ...file, type: 'file', content: contentOf(url) };
  const document = documentFromModel(markdownOfDataUrl(url) ?? '');
  // Markdown that can't be unwrapped is still a document, with its original data.
  if (!document) return { ...file, type: 'document', content: contentOf(url) };
  const { markdown, fileIds } = document;
  return {
    ...file,
    type: 'document',
    content: contentOf(markdownDataUrl(markdown)),
    ...(fileIds.length > 0 && { fileIds }),
  };
}
