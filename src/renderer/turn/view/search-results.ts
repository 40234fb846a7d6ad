import { isJsonObject } from '../../../contract/json-object.ts';

/** A page that a search found. */
export interface SearchHit {
  readonly url: string;
  readonly title: string | null;
}

/** The pages in the result of a web search, which is JSON, JSON that was cut off, or text in blocks. */
export function searchResults(output: string): SearchHit[] {
  if (!output.trimStart().startsWith('{')) return labelledResults(output);
  try {
    return parsedResults(JSON.parse(output));
  } catch {
    return scannedResults(output);
  }
}

function parsedResults(output: unknown): SearchHit[] {
  const results = isJsonObject(output) && Array.isArray(output.results) ? output.results : [];
  return results.filter(isJsonObject).flatMap(({ url, title }) => {
    const address = filled(url);
    return address === null ? [] : { url: address, title: filled(title) };
  });
}

const filled = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

const MEMBER = /"(url|title)"\s*:\s*("(?:[^"\\]|\\.)*")/g;

/** A title belongs to the address before it. */
function scannedResults(output: string): SearchHit[] {
  const hits: SearchHit[] = [];
  for (const [, name, quoted = ''] of output.matchAll(MEMBER)) {
    const value = filled(decoded(quoted));
    const last = hits.at(-1);
    if (value === null) continue;
    if (name === 'url') hits.push({ url: value, title: null });
    else if (last?.title === null) hits.splice(-1, 1, { ...last, title: value });
  }
  return hits;
}

function decoded(quoted: string): unknown {
  try {
    return JSON.parse(quoted);
  } catch {
    return null;
  }
}

const BLOCK = /^Title:(.*)\r?\nURL:[^\S\n]*(\S+)[^\S\n]*(?:\n|$)/;

function labelledResults(output: string): SearchHit[] {
  return output.split(/^-{3,}$/m).flatMap((block) => {
    const [, title, url] = BLOCK.exec(block.trim()) ?? [];
    return url === undefined ? [] : { url, title: filled(title) };
  });
}
