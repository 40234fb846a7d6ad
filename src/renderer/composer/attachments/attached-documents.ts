import { isImageableFile } from '../../../contract/text-documents.ts';
import { MARKDOWN_MIME, markdownDataUrl } from '../../../shared/markdown-data-url.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { Attachment, AttachmentPart } from '../../thread-runtime/attachment.ts';
import type { AttachmentFacts } from './attachment-facts.ts';
import { cancelReading, type DocumentReading, type DocumentSource, readThroughServer } from './read-through-server.ts';

/** Stands in a spreadsheet's text of which the server has read only the beginning. */
const PARTIAL_PASSPORT = 'файл прочитан не до конца';

export const READING = { type: 'running', reason: 'uploading', progress: 0 } as const;
export const READY = { type: 'requires-action', reason: 'composer-send' } as const;
const COMPLETE = { type: 'complete' } as const;

export type AttachedFile = Attachment & AttachmentFacts;

/** The documents that the person has attached since they signed in: whoever asks a question anew needs their texts again. */
export interface AttachedDocuments {
  /** Sends a document to the server at once, unless it is there already. */
  attach(id: string, source: DocumentSource): AttachedDocument;
  get(id: string): AttachedDocument | null;
  /** Forgets one that no message has taken along. */
  remove(id: string): void;
}

export function createAttachedDocuments(): AttachedDocuments {
  const documents = new Map<string, AttachedDocument>();
  return {
    attach(id, source) {
      const document = new AttachedDocument(id, source);
      documents.set(id, document);
      return document;
    },
    get: (id) => documents.get(id) ?? null,
    remove(id) {
      const document = documents.get(id);
      if (!document || document.isAwaited) return;
      documents.delete(id);
      document.stop();
    },
  };
}

export class AttachedDocument {
  /** A message has left and waits for the text. */
  isAwaited = false;
  readonly #id: string;
  /** Its file is there until it has been read. */
  #source: DocumentSource;
  #isWanted = true;
  #stored!: Promise<string | null>;
  #storedAt = 0;
  #reading!: Promise<DocumentReading>;
  /** Null while it is being read. */
  #outcome: DocumentReading | null = null;

  constructor(id: string, source: DocumentSource) {
    this.#id = id;
    this.#source = source;
    this.#read();
  }

  /** Another try for one that couldn't be read, and nothing for any other. */
  readAgain(): void {
    if (this.#outcome?.ok === false) this.#read();
  }

  #read(): void {
    const { stored, reading } = readThroughServer(this.#source, this.#id, () => this.#isWanted);
    this.#outcome = null;
    this.#stored = stored.then((fileId) => {
      this.#storedAt = Date.now();
      this.#source = { ...this.#source, fileId };
      return fileId;
    });
    this.#reading = reading.then((outcome) => {
      this.#outcome = outcome;
      if (outcome.ok) this.#source = { ...this.#source, file: null, fileId: outcome.value.fileId ?? null };
      return outcome;
    });
  }

  reading(): Promise<DocumentReading> {
    return this.#reading;
  }

  stop(): void {
    this.#isWanted = false;
    if (!this.#outcome) void cancelReading(this.#id);
  }

  /** How the document shows beside the text of a message after `READING`, until it has been read. */
  async *states(attachment: Attachment): AsyncGenerator<AttachedFile> {
    const storedAs = this.#outcome ? null : await this.#stored;
    if (storedAs !== null && !this.#outcome) {
      yield { ...attachment, status: READING, fileIds: [storedAs], preparing: { since: this.#storedAt } };
    }
    const reading = await this.#reading;
    const { fileId } = this.#source;
    const facts = fileId === null ? {} : { fileIds: [fileId] };
    if (!reading.ok) {
      yield { ...attachment, status: { type: 'incomplete', reason: 'error', message: reading.reason }, ...facts };
      return;
    }
    const { markdown, preparing } = reading.value;
    const isPartial = !preparing && !isImageableFile(attachment.name) && markdown.includes(PARTIAL_PASSPORT);
    yield {
      ...attachment,
      status: READY,
      ...(preparing ? { stillPreparing: true } : { ready: true }),
      ...(isPartial && { partial: true }),
      ...facts,
    };
  }

  /** As a message takes it along: at the latest once the server holds it, if need be without its text yet. */
  async forMessage({ id, type, name, contentType, status }: Attachment): Promise<Result<AttachedFile>> {
    const attachment = { id, type, name, contentType };
    // Whoever sends a file that the server didn't take tries that again, too: the server may be back.
    if (status.type === 'incomplete' && this.#source.fileId === null) this.readAgain();
    const fileId = this.#outcome ? null : await this.#stored;
    if (fileId !== null && !this.#outcome) {
      return success({ ...attachment, status: COMPLETE, awaiting: true, fileIds: [fileId] });
    }
    const reading = await this.#reading;
    if (reading.ok) {
      const { markdown, fileId: storedAs } = reading.value;
      const content = documentContent(name, markdown);
      return success({
        ...attachment,
        status: COMPLETE,
        content,
        ...(storedAs !== undefined && { fileIds: [storedAs] }),
      });
    }
    // Whoever sent the message didn't know yet.
    if (status.type !== 'incomplete') return refusal(reading.reason);
    return success({ ...attachment, status: COMPLETE, leftOut: reading.reason });
  }
}

export function documentContent(filename: string, markdown: string): readonly AttachmentPart[] {
  return [{ type: 'file', data: markdownDataUrl(markdown), mimeType: MARKDOWN_MIME, filename }];
}
