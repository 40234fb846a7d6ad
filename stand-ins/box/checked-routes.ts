import type { IncomingMessage } from 'node:http';
import { z } from 'zod';
import type { Call, Reply, Routes, Stream } from '../local-server.ts';
import type { Person, Sessions } from './accounts/sessions.ts';

/** The body of a request whose type isn't JSON. */
export const bytesBody = z.custom<Buffer>(Buffer.isBuffer, 'expected bytes');

/** What a route takes and gives, by the contract's own schemas. */
interface RouteShape<Body, Query, Answer> {
  readonly body?: z.ZodType<Body>;
  readonly query?: z.ZodType<Query>;
  /** Without one, a success has no body. */
  readonly answer?: z.ZodType<Answer>;
  /** Of a success; 200 unless it says otherwise. */
  readonly status?: number;
}

export interface Asked<Body, Query, Asker> {
  readonly person: Asker;
  /** The `{name}` segments of the path, decoded. */
  readonly params: Readonly<Record<string, string>>;
  readonly query: Query;
  readonly body: Body;
  readonly request: IncomingMessage;
}

/** A reply that stands as it is, in place of the route's answer. */
export class ReadyReply {
  readonly reply: Reply | Stream;
  constructor(reply: Reply | Stream) {
    this.reply = reply;
  }
}

/** The refusal that the application reads by its code. */
export const refuse = (status: number, error: string, more: object = {}) =>
  new ReadyReply({ status, body: { error, ...more } });

export const sendBytes = (bytes: Uint8Array, headers: Record<string, string>) =>
  new ReadyReply({ status: 200, raw: bytes, headers });

type Answering<Asker> = <Body = undefined, Query = undefined, Answer = undefined>(
  shape: RouteShape<Body, Query, Answer>,
  answer: (asked: Asked<Body, Query, Asker>) => Answer | ReadyReply | Promise<Answer | ReadyReply>,
) => Routes[string];

export interface RouteMaker {
  readonly forAnybody: Answering<Person | null>;
  readonly forPeople: Answering<Person>;
  readonly forAdministrators: Answering<Person>;
}

/** Routes that hold both sides to the contract: a wrong question is refused, a wrong answer never leaves. */
export function createRouteMaker(sessions: Pick<Sessions, 'personOf'>): RouteMaker {
  const answering =
    <Asker>(admit: (person: Person | null) => person is Person & Asker): Answering<Asker> =>
    (shape, answer) =>
    async (call) => {
      const person = sessions.personOf(call.request.headers.authorization);
      if (!admit(person)) {
        return person
          ? { status: 403, body: { error: 'forbidden' } }
          : { status: 401, body: { error: 'unauthorized' } };
      }
      return exchange(shape, call, (asked) => answer({ ...asked, person }));
    };
  return {
    forAnybody: answering<Person | null>((_person): _person is Person => true),
    forPeople: answering<Person>((person) => person !== null),
    forAdministrators: answering<Person>((person): person is Person => person !== null && person.role !== 'member'),
  };
}

async function exchange<Body, Query, Answer>(
  { body, query, answer, status = 200 }: RouteShape<Body, Query, Answer>,
  call: Call,
  respond: (asked: Omit<Asked<Body, Query, null>, 'person'>) => Answer | ReadyReply | Promise<Answer | ReadyReply>,
): Promise<Reply | Stream> {
  const { request } = call;
  const params = decoded(call.params);
  const readBody = read(body, call.body);
  const readQuery = read(query, Object.fromEntries(call.query));
  if (!params) return refuse(400, 'invalid_request', { message: 'The path is not encoded as text' }).reply;
  if (!readBody.success) return invalid('body', readBody.error);
  if (!readQuery.success) return invalid('query', readQuery.error);

  const given = await respond({ request, params, body: readBody.data, query: readQuery.data });
  if (given instanceof ReadyReply) return given.reply;
  if (!answer) return { status };
  // The text is what the other side reads: a Date or an undefined member would look right before it is written.
  const checked = answer.safeParse(given === undefined ? undefined : JSON.parse(JSON.stringify(given)));
  if (checked.success) return { status, body: given };
  console.error(
    `${request.method} ${request.url?.split('?', 1)} would answer with a wrong record:\n${z.prettifyError(checked.error)}`,
  );
  return { status: 500, body: { error: 'internal' } };
}

type Read<Value> = { readonly success: true; readonly data: Value } | { readonly success: false; error: z.ZodError };

const read = <Value>(schema: z.ZodType<Value> | undefined, value: unknown): Read<Value> =>
  schema ? schema.safeParse(value) : { success: true, data: undefined as Value };

const invalid = (where: string, error: z.ZodError) =>
  refuse(400, 'invalid_request', { message: `${where}: ${z.prettifyError(error)}` }).reply;

function decoded(params: Call['params']): Record<string, string> | null {
  try {
    return Object.fromEntries(Object.entries(params).map(([name, value]) => [name, decodeURIComponent(value)]));
  } catch {
    return null;
  }
}

/** The members that a change names; an absent one and one without a value mean the same. */
export function stated<Changes extends object>(changes: Changes) {
  const entries = Object.entries(changes).filter(([, value]) => value !== undefined);
  return Object.fromEntries(entries) as { [Key in keyof Changes]?: Exclude<Changes[Key], undefined> };
}
