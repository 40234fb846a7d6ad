/*
 * Asks a server for its update feed and reduces the reply to an offer, no offer, or unavailable
 * with a reason. The status is sorted out first; a text that came with 200 is then read as YAML,
 * checked against a schema and its links checked for one https host. The offer is derived from the
 * first link. Nothing is kept between calls.
 */
import { z } from 'zod';
import { CLIENT_VERSION_HEADER, DESKTOP_UPDATE_FEED_PATH } from '../../contract/client-config.ts';
import { readYaml } from '../../contract/strict-yaml.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import { boxFetchSignedOut } from '../server/box-fetch.ts';
import { isOnOneHttpsHost } from './https-host.ts';

const FEED_TIMEOUT_MS = 10_000;
const MAX_FEED_CHARS = 65_536;

export interface UpdateOffer {
  readonly version: string;
  /** Folder of the release's files, with its slash. */
  readonly base: string;
  /** The file that the feed names first. */
  readonly installer: string;
}

export type FeedAnswer =
  | { readonly kind: 'offered'; readonly offer: UpdateOffer }
  | { readonly kind: 'none' }
  | { readonly kind: 'unavailable'; readonly reason: string };

const REFUSALS: Readonly<Record<number, string>> = {
  401: 'the server is older than the update endpoint',
  502: 'the release storage is unavailable',
};

/** The YAML reader gives mappings as maps. */
const mapping = <Shape extends z.core.$ZodLooseShape>(shape: Shape) =>
  z.preprocess((value) => (value instanceof Map ? Object.fromEntries(value) : null), z.object(shape));

/**
 * Other keys, such as size, are dropped rather than refused. The list of files needs at least one
 * entry, on which links[0] in parseFeed relies.
 */
const feedSchema = mapping({
  version: z.string().trim().min(1),
  files: z.array(mapping({ url: z.string() })).min(1),
  path: z.string().optional(),
});

/** Asks the organisation's server which version it offers; never fails. */
export async function readUpdateFeed(
  server: ServerAddress,
  client: { readonly version: string; readonly platform: NodeJS.Platform },
  signal: AbortSignal,
): Promise<FeedAnswer> {
  const file = client.platform === 'darwin' ? 'latest-mac.yml' : 'latest.yml';
  const request = {
    path: `${DESKTOP_UPDATE_FEED_PATH}/${file}`,
    headers: { [CLIENT_VERSION_HEADER]: client.version, 'cache-control': 'no-cache' },
    timeoutMs: FEED_TIMEOUT_MS,
    signal,
  };
  // The body is read for 2xx answers only. Null can therefore mean another status or an over-long
  // text, and the status checks have to come first to leave null with the second meaning.
  const answer = await boxFetchSignedOut(server, request, async (feed) => (feed.ok ? shortText(feed) : null));
  if (answer.outcome === 'unreachable') return unavailable(answer.reason);
  const { status, body: text } = answer;
  // Has to precede the next check, which would report 204 as trouble.
  if (status === 204) return { kind: 'none' };
  if (status !== 200) return unavailable(REFUSALS[status] ?? `the server answered ${status}`);
  if (text === null) return unavailable('the update feed is too large');
  const offer = parseFeed(text);
  if (offer) return { kind: 'offered', offer };
  return unavailable('the update feed is unreadable or points to a non-https or mixed-host location');
}

function unavailable(reason: string): FeedAnswer {
  return { kind: 'unavailable', reason };
}

/** Null as soon as the answer proves too long; the rest isn't read. */
async function shortText({ body }: Response): Promise<string | null> {
  // In streaming mode the decoder holds back a character split between two chunks; the last
  // decode() flushes what remains.
  const decoder = new TextDecoder();
  let text = '';
  for await (const bytes of body ?? []) {
    text += decoder.decode(bytes, { stream: true });
    // Counts characters of decoded text, not bytes: 65,536 still pass, one more doesn't. Returning
    // from the loop also cancels the stream.
    if (text.length > MAX_FEED_CHARS) return null;
  }
  return text + decoder.decode();
}

function parseFeed(text: string): UpdateOffer | null {
  const yaml = readYaml(text);
  const feed = feedSchema.safeParse(yaml.ok ? yaml.value : null);
  if (!feed.success) return null;
  const { version, files, path } = feed.data;
  const links = files.map(({ url }) => url);
  // A path has to be on the same host too, although the offer is built without it.
  if (!isOnOneHttpsHost(path === undefined ? links : [...links, path])) return null;
  const installer = links[0]!;
  // Resolving "." drops the file name and the query: /1.2.0/Setup.exe?signed=1 gives a base that
  // ends in /1.2.0/.
  return { version, base: new URL('.', installer).href, installer };
}
