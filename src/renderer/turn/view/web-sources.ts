import { readOnce } from '../../state/read-once.ts';
import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { text } from '../steps/wording/described-call.ts';
import { shortened } from '../steps/wording/phrases.ts';
import { pageName } from '../steps/wording/spoken-names.ts';
import { type SearchHit, searchResults } from './search-results.ts';
import type { WebSource } from './web-source.ts';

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
