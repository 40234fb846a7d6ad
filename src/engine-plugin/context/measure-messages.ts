import { base64ByteLength } from '../../contract/base64-text.ts';
import { isJsonObject } from '../../contract/json-object.ts';
import { GATEWAY_SEARCH_TOOL, LIBRARY_FILE_METADATA, TAKES_LIBRARY_FILE } from '../../contract/tool-names.ts';
import type { NamedTokens } from '../../shared/context-breakdown.ts';
import { type DocumentHead, readDocumentHead } from '../../shared/document-in-message.ts';
import type { EngineMessage, EnginePart } from '../engine-interface.ts';
import { contextTokens, tokensOfBytes } from './context-tokens.ts';

const PICTURE_TOKENS = 1000;
const OTHER_DOCUMENTS = 'Другие документы';
const NAME_MAX_CHARS = 200;
/** The tag stands at the very start, so that the rest of a long document needn't be decoded. */
const HEAD_BASE64_CHARS = 8192;

export interface MessageMeasure {
  readonly messages: number;
  /** Each document or attached file, in the order in which they appear. */
  readonly files: readonly NamedTokens[];
  readonly foundBySearch: number;
}

interface FileRow {
  /** Null until all names are known: a tool may read a file that is named only later. */
  readonly name: string | null;
  readonly fileId?: string;
  tokens: number;
}

/** What each part of a conversation takes of the model's window. Every text is walked once. */
export function measureMessages(messages: readonly EngineMessage[]): MessageMeasure {
  const names = new Map<string, string>();
  const rows = new Map<string, FileRow>();
  let spoken = 0;
  let foundBySearch = 0;

  for (const { parts } of messages) {
    // A text that a program wrote before a file is that file's own.
    let quoted = 0;
    for (const part of parts) {
      const tag = documentTagOf(part);
      for (const id of tag?.files ?? []) names.set(id, tag!.name);
      if (part.type === 'text' && part.synthetic) {
        quoted += contextTokens(part.text);
        continue;
      }
      if (part.type === 'file') {
        const tokens = quoted > 0 && isTextFile(part) ? quoted : quoted + fileTokens(part);
        const fileId = tag?.files[0];
        if (!tag) rows.set(`part:${rows.size}`, { name: (part.filename ?? 'file').slice(0, NAME_MAX_CHARS), tokens });
        else addTo(rows, fileId ? `file:${fileId}` : `name:${tag.name}`, { name: tag.name, tokens });
      } else if (part.type === 'tool') {
        noteLibraryFile(part, names);
        spoken += quoted + callTokens(part);
        const output = part.state?.time?.compacted ? 0 : contextTokens(part.state?.output);
        if (TAKES_LIBRARY_FILE.has(part.tool ?? '')) {
          const fileId = String(part.state?.input?.fileId);
          addTo(rows, `file:${fileId}`, { name: null, fileId, tokens: output });
        } else if (part.tool === GATEWAY_SEARCH_TOOL) foundBySearch += output;
        else spoken += output;
      } else {
        spoken += quoted + (part.type === 'text' || part.type === 'reasoning' ? contextTokens(part.text) : 0);
      }
      quoted = 0;
    }
    spoken += quoted;
  }
  return { messages: spoken, files: named(rows.values(), names), foundBySearch };
}

function addTo(rows: Map<string, FileRow>, key: string, row: FileRow): void {
  const known = rows.get(key);
  if (known) known.tokens += row.tokens;
  else if (row.tokens > 0) rows.set(key, row);
}

/** Files that nothing names share one row. */
function named(rows: Iterable<FileRow>, names: ReadonlyMap<string, string>): NamedTokens[] {
  const files: NamedTokens[] = [];
  let others: { name: string; tokens: number } | null = null;
  for (const { name, fileId = '', tokens } of rows) {
    const known = name ?? names.get(fileId);
    if (known !== undefined) files.push({ name: known, tokens });
    else if (others) others.tokens += tokens;
    else {
      others = { name: OTHER_DOCUMENTS, tokens };
      files.push(others);
    }
  }
  return files;
}

function noteLibraryFile({ state }: EnginePart, names: Map<string, string>): void {
  const file = state?.metadata?.[LIBRARY_FILE_METADATA];
  if (!isJsonObject(file) || typeof file.fileId !== 'string' || typeof file.name !== 'string') return;
  names.set(file.fileId, file.name.slice(0, NAME_MAX_CHARS));
}

const callTokens = ({ tool, state }: EnginePart) =>
  contextTokens(JSON.stringify(state?.input ?? {})) + contextTokens(tool);

function fileTokens(part: EnginePart): number {
  if (isTextFile(part)) return tokensOfBytes(base64ByteLength(base64Of(part.url)));
  if (part.mime?.startsWith('image/')) return PICTURE_TOKENS;
  return tokensOfBytes((part.url?.length ?? 0) * 0.75);
}

/** What the interface wrote around an attached document: its name and its files in the library. */
function documentTagOf(part: EnginePart): Pick<DocumentHead, 'name' | 'files'> | null {
  const head = readDocumentHead(headOf(part));
  return head && { name: head.name.slice(0, NAME_MAX_CHARS), files: head.files };
}

function headOf(part: EnginePart): string {
  if (part.type === 'text') return part.synthetic ? (part.text ?? '') : '';
  if (!isTextFile(part)) return '';
  return Buffer.from(base64Of(part.url).slice(0, HEAD_BASE64_CHARS), 'base64').toString();
}

const isTextFile = ({ type, mime }: EnginePart): boolean => type === 'file' && !!mime?.startsWith('text/');

/** The data of a "data:" address; empty for any other. */
const base64Of = (url = ''): string => (url.startsWith('data:') ? url.slice(url.indexOf(',') + 1) : '');
