import type { IncomingMessage } from 'node:http';

/** Opens a service while the person connects it, and is withdrawn before the assistant comes. */
const WITHDRAWN_KEY = 'demo-withdrawn';

/** What the practice services say to a key that begins so: people can have keys of their own. All others are rejected. */
const KEYS: Readonly<Record<string, Rights>> = {
  'demo-key': 'all',
  'demo-read-only': 'reading',
  [WITHDRAWN_KEY]: 'until called',
};

/** "reading" opens neither the list of tools nor the tools that change something. */
export type Rights = 'all' | 'reading' | 'until called';

export interface KeyRequest extends Pick<IncomingMessage, 'headers'> {
  readonly query: URLSearchParams;
  /** A key that stands in the path. */
  readonly inPath: string | undefined;
}

const credentials = ({ headers }: KeyRequest, scheme: string): string | undefined =>
  new RegExp(`^${scheme} (.+)$`, 'i').exec(headers.authorization ?? '')?.[1];

export const bearerOf = (request: KeyRequest) => credentials(request, 'bearer');

/** Where a service can want its key, one address each. */
const PLACES = {
  header: ({ headers }) => headers['api-key'],
  bearer: bearerOf,
  query: ({ query }) => query.get('token'),
  basic: (request) =>
    Buffer.from(credentials(request, 'basic') ?? '', 'base64')
      .toString()
      .split(':')[1],
  path: ({ inPath }) => inPath,
} satisfies Record<string, (request: KeyRequest) => unknown>;

export const isKeyPlace = (name: string): name is keyof typeof PLACES => Object.hasOwn(PLACES, name);

/** Without a place the key may come in any header or parameter. */
export function rightsOf(request: KeyRequest, place?: keyof typeof PLACES): Rights | null {
  const anywhere = () => [
    ...Object.values(PLACES).map((find) => find(request)),
    ...Object.values(request.headers),
    ...request.query.values(),
  ];
  const given = place ? [PLACES[place](request)] : anywhere();
  const known = Object.keys(KEYS).find((key) =>
    given.some((value) => typeof value === 'string' && value.startsWith(key)),
  );
  return known === undefined ? null : KEYS[known]!;
}
