import { MARKDOWN_MIME } from '../../../shared/markdown-data-url.ts';
import type { UnsentFiles } from '../../../shared/unsent-text.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { type AttachedFile, READING } from './attached-documents.ts';
import { factsOf } from './attachment-facts.ts';
import { isPicture } from './file-types.ts';

/** What the main process keeps of files that wait to be sent. */
export function unsentFiles(attachments: readonly Attachment[]): UnsentFiles {
  if (attachments.length === 0) return undefined;
  return attachments.map((attachment) => {
    const { id, name, contentType, content: [part] = [] } = attachment;
    const [fileId] = factsOf(attachment).fileIds ?? [];
    if (fileId !== undefined) return { name, contentType, fileId };
    const isText = part?.type === 'file' && part.mimeType === MARKDOWN_MIME;
    return { name, contentType, ...(isText && { text: { id, dataUrl: part.data } }) };
  });
}

/** They go on where an earlier page has left them, as far as the server holds them; the others have to be attached anew. */
export function attachmentsOf(files: UnsentFiles = []): readonly AttachedFile[] {
  return files.map(({ fileId, text, ...file }) => {
    if (text) {
      const { id, dataUrl: data } = text;
      const content = [{ type: 'file', data, mimeType: MARKDOWN_MIME, filename: file.name }] as const;
      return { ...file, id, type: 'document', status: { type: 'complete' }, content };
    }
    // The main process may still work for the earlier page under the old name.
    const id = crypto.randomUUID();
    if (fileId === undefined) {
      const status = { type: 'incomplete', reason: 'error', message: 'Прикрепите файл ещё раз.' } as const;
      return { ...file, id, type: 'file', status };
    }
    const type = isPicture({ name: file.name, type: file.contentType }) ? 'image' : 'document';
    return { ...file, id, type, status: READING, fileIds: [fileId] };
  });
}
