import type { IncomingHttpHeaders } from 'node:http';
import { DESKTOP_SIGN_IN_EXCHANGE_PATH } from '../../src/contract/sign-in.ts';
import type { Question, Reply, Stream } from '../local-server.ts';
import { SIGNED_IN_PATH } from './connectors/signed-in-page.ts';

const MOST_REQUESTS = 1000;

const REMOVED = '[removed]';
/** The last can repeat the address of a page, with its secrets. */
const SECRET_HEADERS = /^(authorization|cookie|referer)$/;
const SECRET_FIELDS = /^(password|newPassword|token|secret|clientSecret)$/;
/** What is secret only in requests for these paths. */
const SECRETS_BY_PATH: readonly (readonly [path: RegExp, field: string])[] = [
  [new RegExp(`^${DESKTOP_SIGN_IN_EXCHANGE_PATH}$`), 'code'],
  [new RegExp(`^${SIGNED_IN_PATH}$`), 'code'],
  [new RegExp(`^${SIGNED_IN_PATH}$`), 'state'],
  [/\/connectors\//, 'values'],
];

interface ReceivedRequest {
  readonly method: string;
  /** With its query. */
  readonly path: string;
  /** Null while there is no answer, and when there never was one. */
  readonly status: number | null;
  readonly headers: IncomingHttpHeaders;
  /** The value of a JSON body without its secrets; of any other body, how many bytes it had. */
  readonly body: unknown;
}

export interface RequestList {
  /** What the box has been asked, oldest first; of very many requests the latest. */
  requests(): ReceivedRequest[];
  remember(question: Question, answer: () => Promise<Reply | Stream>): Promise<Reply | Stream>;
}

export function createRequestList(): RequestList {
  const received = createRecentList<ReceivedRequest>(MOST_REQUESTS);
  return {
    requests: () => received.all().map((request) => ({ ...request })),
    async remember({ request: { method = '', url = '', headers }, body }, answer) {
      const [path = ''] = url.split('?', 1);
      const secretHere = SECRETS_BY_PATH.filter(([pattern]) => pattern.test(path)).map(([, field]) => field);
      const isSecret = (name: string) => SECRET_FIELDS.test(name) || secretHere.includes(name);
      const entry = {
        method,
        path: url.replace(/([?&](\w+)=)[^&]*/g, (all, start, name) => (isSecret(name) ? start + REMOVED : all)),
        status: null as number | null,
        headers: withoutSecrets(headers, (name) => SECRET_HEADERS.test(name)) as IncomingHttpHeaders,
        body: Buffer.isBuffer(body) ? { bytes: body.length } : withoutSecrets(body, isSecret),
      };
      received.add(entry, Number(headers['content-length'] ?? 0));
      const reply = await answer();
      if (typeof reply !== 'function') entry.status = reply.status;
      return reply;
    },
  };
}

function withoutSecrets(value: unknown, isSecret: (name: string) => boolean): unknown {
  if (Array.isArray(value)) return value.map((item) => withoutSecrets(item, isSecret));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [
      name,
      isSecret(name) && member !== null && typeof member !== 'boolean' ? REMOVED : withoutSecrets(member, isSecret),
    ]),
  );
}

const MOST_BYTES = 64 * 1024 * 1024;

/** The latest of many requests, oldest first: so many, of very large ones fewer, and always the last. */
interface RecentList<Item> {
  all(): readonly Item[];
  add(item: Item, bytes: number): void;
}

export function createRecentList<Item>(most: number): RecentList<Item> {
  const held: { item: Item; bytes: number }[] = [];
  let heldBytes = 0;
  return {
    all: () => held.map(({ item }) => item),
    add(item, bytes) {
      held.push({ item, bytes });
      heldBytes += bytes;
      while (held.length > most || (heldBytes > MOST_BYTES && held.length > 1)) heldBytes -= held.shift()?.bytes ?? 0;
    },
  };
}
