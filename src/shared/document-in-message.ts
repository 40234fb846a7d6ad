import { FILE_ID_PATTERN } from '../contract/file-id.ts';

const GAP = '[\\s\\u200b-\\u200d\\u2060\\ufeff]*';
/** Where something begins that a model could take for the start or the end of a document. */
const DOCUMENT_TAG = new RegExp(`[<＜](?=${GAP}(?:/${GAP})?document(?![\\p{L}\\p{N}_-]))`, 'giu');

export interface DocumentForModel {
  /** 12 hexadecimal digits. */
  readonly id: string;
  readonly name: string;
  readonly markdown: string;
  /** What the text was made of, on the server. */
  readonly fileIds: readonly string[];
}

/** An attached document as it stands in a message. Whatever it says, it can't end itself or begin another one. */
export function documentForModel({ id, name, markdown, fileIds }: DocumentForModel): string {
  const known = fileIds.filter((fileId) => FILE_ID_PATTERN.test(fileId));
  const files = known.length > 0 ? ` files="${known.join(' ')}"` : '';
  const body = markdown.replace(DOCUMENT_TAG, '&lt;');
  return `<document id="${id}" name="${attributeOf(name)}"${files}>\n${body}\n${documentEnd(id)}`;
}

const documentEnd = (id: string): string => `</document id="${id}">`;

const attributeOf = (name: string) =>
  name
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]/gu, ' ')
    .replace(/\p{Cf}/gu, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');

const HEAD = /^<document id="([0-9a-f]{12})" name="([^"\n]*)"(?: files="([^"\n]*)")?>/;

/** The line before the text of an attached document. */
export interface DocumentHead {
  readonly id: string;
  readonly name: string;
  /** Names the files on the server that the text was made of. */
  readonly files: readonly string[];
  readonly length: number;
}

export function readDocumentHead(text: string): DocumentHead | null {
  const [head, id = '', name = '', files = ''] = HEAD.exec(text) ?? [];
  if (head === undefined) return null;
  return { id, name: unescaped(name), files: files.split(' ').filter((file) => file !== ''), length: head.length };
}

const unescaped = (text: string) =>
  text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&quot;', '"').replaceAll('&amp;', '&');

/** Null for a text that isn't one whole document. */
export function documentFromModel(text: string): DocumentForModel | null {
  const head = readDocumentHead(text);
  if (!head || text[head.length] !== '\n') return null;
  const start = head.length + 1;
  const end = `\n${documentEnd(head.id)}`;
  if (!text.endsWith(end) || start + end.length > text.length) return null;
  const fileIds = head.files.filter((id) => FILE_ID_PATTERN.test(id));
  return { id: head.id, name: head.name, markdown: text.slice(start, -end.length), fileIds };
}
