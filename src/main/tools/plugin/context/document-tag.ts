import { type DocumentHead, readDocumentHead } from '../../../../shared/document-head.ts';
import type { EnginePart } from '../engine/engine-interface.ts';

export const NAME_MAX_CHARS = 200;

// The tag stands at the very start, so that the rest of a long document needn't be decoded.
const HEAD_BASE64_CHARS = 8192;

/** What the interface wrote around an attached document: its name and its files in the library. */
export function documentTagOf(part: EnginePart): Pick<DocumentHead, 'name' | 'files'> | null {
  const head = readDocumentHead(headOf(part));
  return head && { name: head.name.slice(0, NAME_MAX_CHARS), files: head.files };
}

function headOf(part: EnginePart): string {
  if (part.type === 'text') return part.synthetic ? (part.text ?? '') : '';
  if (!isTextFile(part)) return '';
  return Buffer.from(base64Of(part.url).slice(0, HEAD_BASE64_CHARS), 'base64').toString();
}

export const isTextFile = ({ type, mime }: EnginePart): boolean => type === 'file' && !!mime?.startsWith('text/');

/** The data of a "data:" address; empty for any other. */
export const base64Of = (url = ''): string => (url.startsWith('data:') ? url.slice(url.indexOf(',') + 1) : '');
