/*
 * Builds the replies that the routes share, and wraps handlers so that they run only with a body
 * that fits or a conversation that exists. The wrappers nest: with `withSession` outside, a
 * missing conversation gives 404 before the body is looked at.
 */
import { z } from 'zod';
import type { Call, Reply } from '../../local-server.ts';
import type { Session } from '../conversations/conversation.ts';
import type { Conversations } from '../conversations/conversations.ts';

export const done: Reply = { status: 200, body: true };

export const answer = (body: unknown): Reply => ({ status: 200, body });

/**
 * Every refusal has this shape: a name to tell it by and a message in words.
 */
const refuse = (status: number, name: string, message: string): Reply => ({
  status,
  body: { name, data: { message } },
});

export const notFound = (what: string): Reply => refuse(404, 'NotFoundError', `There is no ${what}`);

export const busy: Reply = refuse(409, 'SessionBusyError', 'This conversation is being answered; stop it first');

export const failed = (message: string): Reply => refuse(502, 'ModelFailed', message);

/** The folder of the conversations that a request concerns. */
export const directoryOf = ({ query }: Call) => query.get('directory') ?? process.cwd();

type Answer<Given extends readonly unknown[]> = (...given: Given) => Reply | Promise<Reply>;

/** Refuses a body that doesn't fit, in words. */
export function withBody<Schema extends z.ZodType>(schema: Schema, reply: Answer<[z.output<Schema>, Call]>) {
  return (call: Call): Reply | Promise<Reply> => {
    // A request without a body is read as an empty object, so it passes where all fields are
    // optional.
    const body = schema.safeParse(call.body ?? {});
    if (!body.success) return refuse(400, 'BadRequest', `The body doesn't fit: ${z.prettifyError(body.error)}`);
    // The handler gets the parsed data, without keys that the schema doesn't name.
    return reply(body.data, call);
  };
}

/** For routes whose path names a conversation as `{id}`. */
export function withSession(conversations: Conversations, reply: Answer<[Session, Call]>) {
  return (call: Call): Reply | Promise<Reply> => {
    const { id = '' } = call.params;
    const session = conversations.session(id);
    return session ? reply(session, call) : notFound(`conversation ${id}`);
  };
}
