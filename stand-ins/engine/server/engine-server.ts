import { createHash, timingSafeEqual } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import { type LocalServer, type Reply, type Routes, startLocalServer } from '../../local-server.ts';
import type { Session } from '../conversations/conversation.ts';
import { createConversationStore } from '../conversations/conversation-store.ts';
import { identifier } from '../conversations/identifier.ts';
import { BASIC_AUTH_USER, ENGINE_VERSION } from '../protocol.ts';
import { type AnswerWords, createTurns } from '../turns/turns.ts';
import { createEventFeed } from './event-feed.ts';

interface EngineServerOptions {
  readonly port: number;
  readonly password: string;
  readonly dataFolder: string;
  readonly answerWords: AnswerWords;
}

const newSessionSchema = z.object({
  title: z.string().optional(),
  metadata: z.record(z.string(), z.unknown()).optional(),
});

const promptSchema = z.object({
  model: z.object({ providerID: z.string(), modelID: z.string() }),
  parts: z
    .array(
      z.discriminatedUnion('type', [
        z.object({
          type: z.literal('text'),
          text: z.string(),
          synthetic: z.boolean().exactOptional(),
          metadata: z.record(z.string(), z.unknown()).exactOptional(),
        }),
        z.object({
          type: z.literal('file'),
          mime: z.string(),
          url: z.string(),
          filename: z.string().exactOptional(),
        }),
      ]),
    )
    .min(1),
});

export async function startEngineServer(options: EngineServerOptions): Promise<LocalServer> {
  const { port, password, dataFolder, answerWords } = options;
  const conversations = createConversationStore(join(dataFolder, 'sessions'));
  const events = createEventFeed();
  const turns = createTurns({ conversations, events, answerWords });
  const credentials = digest(`Basic ${Buffer.from(`${BASIC_AUTH_USER}:${password}`).toString('base64')}`);

  const ofSession = (id: string | undefined, answer: (session: Session) => Reply): Reply => {
    const session = conversations.session(id ?? '');
    return session ? answer(session) : { status: 404, body: { name: 'NotFoundError', data: { message: `No ${id}` } } };
  };

  const routes: Routes = {
    'GET /global/health': () => ({ status: 200, body: { healthy: true, version: ENGINE_VERSION } }),
    'GET /global/event': () => events.subscribe,
    'GET /session': () => ({ status: 200, body: conversations.sessions() }),
    'POST /session': ({ query, body }) => {
      const wanted = newSessionSchema.safeParse(body ?? {});
      if (!wanted.success) return badRequest(wanted.error);
      const now = Date.now();
      const session: Session = {
        id: identifier('ses'),
        projectID: 'global',
        directory: query.get('directory') ?? process.cwd(),
        title: wanted.data.title ?? 'Новый чат',
        version: ENGINE_VERSION,
        metadata: wanted.data.metadata ?? {},
        time: { created: now, updated: now },
      };
      conversations.saveSession(session);
      events.publish(session.directory, 'session.created', { sessionID: session.id, info: session });
      return { status: 200, body: session };
    },
    'GET /session/status': () => ({
      status: 200,
      body: Object.fromEntries(turns.running().map((id) => [id, { type: 'busy' }])),
    }),
    'GET /session/{id}': ({ params }) => ofSession(params.id, (session) => ({ status: 200, body: session })),
    'DELETE /session/{id}': ({ params }) =>
      ofSession(params.id, (session) => {
        turns.abort(session.id);
        conversations.remove(session.id);
        events.publish(session.directory, 'session.deleted', { sessionID: session.id, info: session });
        return { status: 200, body: true };
      }),
    'GET /session/{id}/message': ({ params }) =>
      ofSession(params.id, ({ id }) => ({ status: 200, body: conversations.entries(id) })),
    'POST /session/{id}/prompt_async': ({ params, body }) =>
      ofSession(params.id, (session) => {
        const prompt = promptSchema.safeParse(body);
        if (!prompt.success) return badRequest(prompt.error);
        turns.prompt(session, prompt.data);
        return { status: 204 };
      }),
    'POST /session/{id}/abort': ({ params }) =>
      ofSession(params.id, ({ id }) => {
        turns.abort(id);
        return { status: 200, body: true };
      }),
  };

  const server = await startLocalServer({
    port,
    routes,
    guard: ({ headers }) =>
      timingSafeEqual(digest(headers.authorization ?? ''), credentials) ? null : { status: 401, body: {} },
  });
  return {
    ...server,
    close: () => {
      events.dispose();
      return server.close();
    },
  };
}

const digest = (text: string) => createHash('sha256').update(text).digest();

const badRequest = (error: z.ZodError): Reply => ({
  status: 400,
  body: { name: 'BadRequest', data: { message: z.prettifyError(error) } },
});
