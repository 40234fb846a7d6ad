import { type SearchHit, searchResults } from '../../../shared/search-results.ts';
import { pageKey, siteOf, webPageAddress } from '../../../shared/web-address.ts';
import { readOnce } from '../../state/unchanged.ts';
import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { pageName, shortened, text } from '../steps/wording/phrases.ts';

/** A page that the answer rests on. */
export interface WebSource {
  readonly url: string;
  readonly title: string;
  /** Null where the title was made of the address. */
  readonly host: string | null;
}

const TITLE_LIMIT = 160;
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

function hitsOf({ toolName, args, result, isError }: ToolCallPart): readonly SearchHit[] {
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
  const address = webPageAddress(url);
  return address && !isLoopback(address.hostname) ? address : null;
}

function isLoopback(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/\.+$/, '');
  return THIS_COMPUTER.includes(host) || host.endsWith('.localhost') || /^127(\.\d+){3}$/.test(host);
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
