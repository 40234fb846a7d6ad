/*
 * Waits for the documents of a message that is already leaving, under one time limit for them all,
 * and puts each text or a note about its absence into the attachment. waitForDocuments starts the
 * readings at once and returns a handle to the outcome; settledDocument decides what one reading,
 * or its lateness, means. Attachments that await nothing pass through unchanged, so the result
 * keeps the whole list in its order.
 */
import { MESSAGE_FILES_WAIT_MAX_MS } from '../../../contract/file-limits.ts';
import { isImageableFile } from '../../../contract/text-documents.ts';
import { refusal } from '../../../shared/result.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { type AttachedDocuments, type AttachedFile, documentContent } from './attached-documents.ts';
import { factsOf } from './attachment-facts.ts';
import type { DocumentWait, FailedDocument } from './message-preparation.ts';
import { DOCUMENT_READ_TOO_LONG, type DocumentReading, FILE_STILL_PREPARING, NOT_READ } from './read-through-server.ts';

/**
 * The attachment is there even when there is a failure: it then carries a note in place of the
 * text.
 */
interface SettledDocument {
  readonly attachment: Attachment;
  readonly failure?: FailedDocument;
}

/** The texts of documents that left with a message before they were read; null when there are none to wait for. */
export function waitForDocuments(
  documents: AttachedDocuments,
  attachments: readonly Attachment[],
): DocumentWait | null {
  const awaited = attachments.filter((attachment) => factsOf(attachment).awaiting);
  if (awaited.length === 0) return null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // One timer for the whole message: the limit counts from this call, not from each document. It
  // resolves instead of rejecting, so lateness is handled as one more kind of reading.
  const late = new Promise<'late'>((resolve) => {
    timer = setTimeout(resolve, MESSAGE_FILES_WAIT_MAX_MS, 'late');
  });

  const settle = async (attachment: Attachment): Promise<SettledDocument> => {
    if (!factsOf(attachment).awaiting) return { attachment };
    const document = documents.get(attachment.id);
    // An earlier message may have waited in vain.
    document?.readAgain();
    if (document) document.isAwaited = true;
    // An awaited attachment that `documents` doesn't know counts as unread at once, instead of
    // holding the message until the limit.
    const reading = document ? document.reading() : refusal(NOT_READ);
    return settledDocument(attachment, await Promise.race([reading, late]));
  };

  // A failed text document lands in both lists: with its note in `ready`, and by name and reason
  // in `failed`. An attachment without a failure adds nothing to the second.
  const settled = Promise.all(attachments.map(settle)).then((all) => ({
    ready: all.map(({ attachment }) => attachment),
    failed: all.flatMap(({ failure }) => failure ?? []),
  }));
  return {
    names: awaited.map(({ name }) => name),
    documents: awaited.every(({ name }) => isImageableFile(name)),
    settled: settled.finally(() => clearTimeout(timer)),
    // Stops the clock, not the readings: from then on `settled` comes only when they all end by
    // themselves.
    cancel: () => clearTimeout(timer),
  };
}

/** A text document that couldn't be read is the person's to decide about; of any other the model is told. */
function settledDocument(attachment: Attachment, reading: DocumentReading | 'late'): SettledDocument {
  const { name } = attachment;
  const isText = isImageableFile(name);
  const withText = (text: string, facts: Partial<AttachedFile> = {}) => ({
    ...attachment,
    content: documentContent(name, text),
    ...facts,
  });
  // Being late is no failure here, and the message goes with this notice. A late text document
  // falls through to the failure below.
  if (reading === 'late' && !isText) return { attachment: withText(FILE_STILL_PREPARING) };
  if (reading !== 'late' && reading.ok) {
    // Without a fileId the attachment keeps the fileIds it came with.
    const { markdown, fileId } = reading.value;
    return { attachment: withText(markdown, fileId === undefined ? {} : { fileIds: [fileId] }) };
  }
  const reason = reading === 'late' ? DOCUMENT_READ_TOO_LONG : reading.reason;
  const note = `Файл не удалось подготовить: ${reason}`;
  // The empty list replaces any file ids that a text document had; another document keeps its own.
  return isText
    ? { attachment: withText(note, { fileIds: [] }), failure: { name, reason } }
    : { attachment: withText(note) };
}
