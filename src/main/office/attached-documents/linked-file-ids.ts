import { FILE_ID_PATTERN } from '../../../contract/files.ts';
import { decodeDataUrl } from '../../../shared/data-url.ts';
import { readDocumentHead } from '../../../shared/document-head.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';

const HEAD_BYTES = 4096;
/** Of an address: whole groups of base64 digits, so that it decodes when it is cut here. */
const HEAD_CHARS = Math.ceil(HEAD_BYTES / 3) * 4;

/** Every file of the library that a message brings along: `originals`, and those that its documents were made of. */
export function linkedFileIds(parts: readonly PromptPart[], originals: readonly string[] = []): readonly string[] {
  const named = [...originals, ...parts.flatMap(filesOfDocument)];
  return [...new Set(named.filter((id) => FILE_ID_PATTERN.test(id)))];
}

function filesOfDocument(part: PromptPart): readonly string[] {
  if (part.type !== 'file' || part.mime !== 'text/markdown') return [];
  const { url } = part;
  const content = decodeDataUrl(url.slice(0, url.indexOf(',') + 1 + HEAD_CHARS)) ?? decodeDataUrl(url);
  if (!content) return [];
  return readDocumentHead(new TextDecoder().decode(content.bytes.subarray(0, HEAD_BYTES)))?.files ?? [];
}
