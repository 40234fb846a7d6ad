import { asJsonObject, type JsonObject } from '../contract/json-object.ts';
import { jsonObjectIn } from './json-object-in.ts';

/** A page that a search found. */
export interface SearchHit {
  readonly url: string;
  readonly title: string | null;
}

/** The pages in the result of a web search, which is JSON, JSON that was cut off, or text in blocks. */
export function searchResults(output: string): readonly SearchHit[] {
  if (!output.trimStart().startsWith('{')) return labelledResults(output);
  const whole = jsonObjectIn(output);
  return whole ? parsedResults(whole) : scannedResults(output);
}

const filled = (value: unknown) => (typeof value === 'string' ? value.trim() || null : null);

function parsedResults({ results }: JsonObject): readonly SearchHit[] {
  return (Array.isArray(results) ? results : []).flatMap((result: unknown) => {
    const { url, title } = asJsonObject(result);
    const address = filled(url);
    return address === null ? [] : { url: address, title: filled(title) };
  });
}

const MEMBER = /"(url|title)"\s*:\s*"(?:[^"\\]|\\.)*"/g;

/** A title belongs to the address before it. */
function scannedResults(output: string): readonly SearchHit[] {
  const hits: SearchHit[] = [];
  for (const [member, name = ''] of output.matchAll(MEMBER)) {
    const value = filled(jsonObjectIn(`{${member}}`)?.[name]);
    const last = hits.at(-1);
    if (value === null) continue;
    if (name === 'url') hits.push({ url: value, title: null });
    else if (last?.title === null) hits.splice(-1, 1, { ...last, title: value });
  }
  return hits;
}

const BLOCK = /^Title:(.*)\r?\nURL:[^\S\n]*(\S+)[^\S\n]*(?:\n|$)/;

function labelledResults(output: string): readonly SearchHit[] {
  return output.split(/^-{3,}$/m).flatMap((block) => {
    const [, title, url] = BLOCK.exec(block.trim()) ?? [];
    return url === undefined ? [] : { url, title: filled(title) };
  });
}
