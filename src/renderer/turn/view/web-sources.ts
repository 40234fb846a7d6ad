import type { JsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { readOnce } from '../../state/unchanged.ts';
import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { recordsOf } from '../messages/engine-record.ts';
import { pageName, shortened, text } from '../steps/wording/phrases.ts';

/** A page that the answer rests on. */
export interface WebSource {
  readonly url: string;
  readonly title: string;
  /** Null where the title was made of the address. */
  readonly host: string | null;
}

const TITLE_LIMIT = 160;
const WEB_SCHEMES = ['http:', 'https:'];
const THIS_COMPUTER = ['localhost', '0.0.0.0', '[::]', '[::1]'];

interface Page {
  readonly address: URL;
  /** As it was found. */
  readonly url: string;
  title: string | null;
}

/** The public pages that were found and opened on the way to an answer, each once. */
export const webSources = readOnce((parts: readonly MessagePart[]): readonly WebSource[] => {
  const pages = new Map<string, Page>();
  for (const { url, title } of parts.flatMap((part) => (part.type === 'tool-call' ? hitsOf(part) : []))) {
    const address = webAddress(url);
    if (address === null) continue;
    const key = pageKey(address);
    const known = pages.get(key);
    if (known) known.title ??= title;
    else pages.set(key, { address, url, title });
  }
  return [...pages.values()].map(sourceOf);
});

function hitsOf({ toolName, args, result, isError }: ToolCallPart): SearchHit[] {
  if (isError || result === undefined) return [];
  if (toolName === 'websearch') return searchResults(result);
  const url = toolName === 'webfetch' ? text(args, 'url') : null;
  return url === null ? [] : [{ url, title: headingOf(result) }];
}

/** No more of the line than a title can need: the text is a stranger's, and may be one endless line. */
const HEADING = /^#[^\S\n]+(\S.{0,999})/m;

function headingOf(page: string): string | null {
  const heading = HEADING.exec(page)?.[1]
    ?.replace(/\s+#+\s*$/, '')
    .trim();
  return heading || null;
}

function webAddress(url: string): URL | null {
  if (!URL.canParse(url)) return null;
  const address = new URL(url);
  const { protocol, hostname, username, password } = address;
  const open = WEB_SCHEMES.includes(protocol) && hostname !== '' && username === '' && password === '';
  return open && !isLoopback(hostname) ? address : null;
}

function isLoopback(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/\.+$/, '');
  return THIS_COMPUTER.includes(host) || host.endsWith('.localhost') || /^127(\.\d+){3}$/.test(host);
}

const siteOf = ({ hostname }: URL) => hostname.replace(/^www\./, '');

/** The same for addresses that differ in scheme, fragment and closing slashes only. */
function pageKey(address: URL): string {
  return `${siteOf(address)}:${address.port}${address.pathname.replace(/\/+$/, '')}${address.search}`;
}

function sourceOf({ address, url, title }: Page): WebSource {
  if (title === null) return { url, title: readableName(url), host: null };
  return { url, title: shortened(title.replace(/\s+/g, ' ').trim(), TITLE_LIMIT), host: siteOf(address) };
}

function readableName(url: string): string {
  const name = pageName(url);
  try {
    return decodeURI(name);
  } catch {
    return name;
  }
}

/** A page that a search found. */
interface SearchHit {
  readonly url: string;
  readonly title: string | null;
}

/** The pages in the result of a web search, which is JSON, JSON that was cut off, or text in blocks. */
function searchResults(output: string): SearchHit[] {
  if (!output.trimStart().startsWith('{')) return labelledResults(output);
  const whole = jsonObjectIn(output);
  return whole ? parsedResults(whole) : scannedResults(output);
}

function parsedResults({ results }: JsonObject): SearchHit[] {
  return recordsOf(results).flatMap((result) => {
    const url = text(result, 'url');
    return url === null ? [] : { url, title: text(result, 'title') };
  });
}

const MEMBER = /"(url|title)"\s*:\s*"(?:[^"\\]|\\.)*"/g;

/** A title belongs to the address before it. */
function scannedResults(output: string): SearchHit[] {
  const hits: SearchHit[] = [];
  for (const [member, name = ''] of output.matchAll(MEMBER)) {
    const value = text(jsonObjectIn(`{${member}}`) ?? {}, name);
    const last = hits.at(-1);
    if (value === null) continue;
    if (name === 'url') hits.push({ url: value, title: null });
    else if (last?.title === null) hits.splice(-1, 1, { ...last, title: value });
  }
  return hits;
}

const BLOCK = /^Title:(.*)\r?\nURL:[^\S\n]*(\S+)[^\S\n]*(?:\n|$)/;

function labelledResults(output: string): SearchHit[] {
  return output.split(/^-{3,}$/m).flatMap((block) => {
    const [, title, url] = BLOCK.exec(block.trim()) ?? [];
    return url === undefined ? [] : { url, title: title?.trim() || null };
  });
}
