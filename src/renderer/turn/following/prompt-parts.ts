import { documentForModel } from '../../../shared/document-in-message.ts';
import { MARKDOWN_MIME, markdownDataUrl, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import { ASKED_AT_MARK, LEFT_OUT_MARK, MESSAGE_ID_MARK } from '../../../shared/message-marks.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';
import { factsOf } from '../../composer/attachments/attachment-facts.ts';
import { type EngineRecord, recordOf } from '../../engine/engine-record.ts';
import { buildSkillDirective } from '../../skills/skill-mentions.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';

const UNKNOWN_MIME = 'application/octet-stream';
const DOCUMENT_ID_DIGITS = 12;

interface MessageToModel {
  /** Comes back with the chat's history. */
  readonly id: string;
  readonly askedAt: number;
  readonly skills: readonly string[];
  readonly text: string;
  readonly attachments: readonly Attachment[];
}

export function buildPromptParts(message: MessageToModel): readonly PromptPart[] {
  const { id, askedAt, skills, text, attachments } = message;
  const directive = buildSkillDirective(skills);
  const files = attachmentsToFileParts(attachments);
  const leftOut = leftOutFiles(attachments);
  const marks = { [ASKED_AT_MARK]: askedAt, ...(leftOut.length > 0 && { [LEFT_OUT_MARK]: leftOut }) };
  const parts: PromptPart[] = directive ? [{ type: 'text', text: directive }] : [];
  if (text !== '') parts.push({ type: 'text', text, metadata: { [MESSAGE_ID_MARK]: id, ...marks } });
  else if (files.length > 0 && leftOut.length > 0) {
    // Without words of the person's, the marks need a text that the model can make sense of.
    const names = leftOut.map(({ name }) => `«${name}»`).join(', ');
    parts.push({ type: 'text', text: `[Could not be attached: ${names}]`, synthetic: true, metadata: marks });
  }
  return [...parts, ...files];
}

/** Whether a message that has arrived says later when it was sent: one of files alone has no text to note it on. */
export function keepsMarks(text: string, attachments: readonly Attachment[] = []): boolean {
  return text !== '' || leftOutFiles(attachments).length > 0;
}

interface LeftOutFile extends Pick<Attachment, 'name' | 'type' | 'contentType'> {
  readonly reason: string;
  /** Among the message's attachments. */
  readonly place: number;
}

function leftOutFiles(attachments: readonly Attachment[]): readonly LeftOutFile[] {
  return attachments.flatMap((attachment, place) => {
    const { name, type, contentType } = attachment;
    const { leftOut: reason } = factsOf(attachment);
    return reason === undefined ? [] : { name, type, contentType, reason, place };
  });
}

/** A note as the application has written it, to be answered anew. */
export function noteParts(recorded: readonly EngineRecord[], id: string): readonly PromptPart[] {
  return recorded.flatMap(({ type, text, metadata }) => {
    if (type !== 'text' || typeof text !== 'string') return [];
    return { type, text, synthetic: true, metadata: { ...recordOf(metadata), [MESSAGE_ID_MARK]: id } } as const;
  });
}

/** The same parts of a note, sent now. */
export function askedAgain(note: readonly PromptPart[], askedAt: number): readonly PromptPart[] {
  return note.map((part) =>
    part.type === 'text' ? { ...part, metadata: { ...part.metadata, [ASKED_AT_MARK]: askedAt } } : part,
  );
}

function attachmentsToFileParts(attachments: readonly Attachment[]): readonly PromptPart[] {
  return attachments.flatMap((attachment) => {
    const { name: filename, contentType, content = [] } = attachment;
    return content.map((part): PromptPart => {
      if (part.type === 'image') {
        const mime = contentType || mimeOfDataUrl(part.image) || UNKNOWN_MIME;
        return { type: 'file', mime, filename, url: part.image };
      }
      const mime = part.mimeType || UNKNOWN_MIME;
      return { type: 'file', mime, filename, url: forModel(filename, mime, part.data, factsOf(attachment).fileIds) };
    });
  });
}

/** Files that the server holds besides what the model reads. A document names its own where its text begins. */
export function storedOriginals(attachments: readonly Attachment[]): readonly string[] {
  return attachments.flatMap((attachment) => {
    const read = attachment.content?.some((part) => part.type === 'file' && part.mimeType === MARKDOWN_MIME);
    return read ? [] : (factsOf(attachment).fileIds ?? []);
  });
}

function forModel(name: string, mime: string, url: string, fileIds: readonly string[] = []): string {
  const markdown = mime === MARKDOWN_MIME ? markdownOfDataUrl(url) : null;
  if (markdown === null) return url;
  const id = crypto.randomUUID().replaceAll('-', '').slice(0, DOCUMENT_ID_DIGITS);
  return markdownDataUrl(documentForModel({ id, name, markdown, fileIds }));
}

function mimeOfDataUrl(url: string): string | undefined {
  return /^data:([^;,]+)/.exec(url)?.[1];
}
