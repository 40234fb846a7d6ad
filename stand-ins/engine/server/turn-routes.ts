/*
 * Defines the routes that start, stop and summarise turns, and those that answer the permission
 * and question desks. Bodies are checked against the schemas here before a turn or a desk sees
 * them. A prompt is answered at once and its outcome told through the event feed, while stopping
 * and summarising answer when they are over.
 */
import { z } from 'zod';
import type { Routes } from '../../local-server.ts';
import type { Conversations } from '../conversations/conversations.ts';
import type { PermissionDesk } from '../permissions/permission-desk.ts';
import type { QuestionDesk } from '../tools/question-desk.ts';
import type { Turns } from '../turns/turns.ts';
import { answer, busy, directoryOf, done, failed, notFound, withBody, withSession } from './replies.ts';

/**
 * Values may be anything; only the keys are bound to be text. The conversation routes use it too,
 * for a conversation's own metadata.
 */
export const metadataSchema = z.record(z.string(), z.unknown());

/**
 * The conversation routes extend this shape for changing a stored part, so a field added here is
 * accepted there as well.
 */
export const textPartSchema = z.object({
  type: z.literal('text'),
  text: z.string(),
  synthetic: z.boolean().exactOptional(),
  ignored: z.boolean().exactOptional(),
  metadata: metadataSchema.exactOptional(),
});

const filePartSchema = z.object({
  type: z.literal('file'),
  mime: z.string(),
  url: z.string(),
  filename: z.string().exactOptional(),
});

/** What a message may be made of. */
const partsSchema = z.array(z.discriminatedUnion('type', [textPartSchema, filePartSchema])).min(1);

const modelSchema = z.object({ providerID: z.string(), modelID: z.string() });
/**
 * `tools` maps a tool's name to true or false. Without `system` or `tools` the prompt still fits,
 * but it needs a model and at least one part.
 */
const promptSchema = z.object({
  model: modelSchema,
  system: z.string().optional(),
  parts: partsSchema,
  tools: z.record(z.string(), z.boolean()).optional(),
});
/**
 * The literal makes `noReply: true` a duty: a body without it gets 400, so a prompt can't be sent
 * by this route by mistake.
 */
const noteSchema = z.object({ noReply: z.literal(true), parts: partsSchema });

/** What has the model work, and what stops it. */
export function turnRoutes(conversations: Conversations, turns: Turns): Routes {
  return {
    'POST /session/{id}/prompt_async': withSession(conversations, ({ id }, call) =>
      withBody(promptSchema, (prompt) => {
        // Not awaited: the 204 says that the prompt was taken, not that it was answered. How the
        // turn goes on is heard from the event feed.
        void turns.ask(id, prompt);
        return { status: 204 };
      })(call),
    ),
    'POST /session/{id}/message': withSession(conversations, ({ id }, call) =>
      withBody(noteSchema, ({ parts }) => answer(turns.note(id, parts)))(call),
    ),
    'POST /session/{id}/abort': withSession(conversations, async ({ id }) => {
      // The reply waits for the stop, so a client that has it can go on to what a busy
      // conversation refuses.
      await turns.stop(id);
      return done;
    }),
    // Answers when the summary is written, however long that takes.
    'POST /session/{id}/summarize': withSession(conversations, ({ id }, call) =>
      withBody(modelSchema, async (model) => {
        // A summary isn't begun beside a running turn; the client gets 409 and has to stop the
        // turn first.
        if (id in turns.statuses()) return busy;
        // A failure comes back as a value, not as an exception, and its message goes into a 502.
        // No value means success.
        const failure = await turns.compact(id, model);
        return failure ? failed(failure.data.message) : done;
      })(call),
    ),
  };
}

/**
 * The body's word must be one of these; the permission desk gets it unchanged.
 */
const responseSchema = z.enum(['once', 'always', 'reject']);

/** What waits for the person: permissions and the model's questions. */
export function deskRoutes(permissions: PermissionDesk, questions: QuestionDesk): Routes {
  // The desks return false for an id that they don't know, which becomes a 404 here. The two
  // permission routes differ in the name of their field, `response` or `reply`, and only the
  // latter takes a message for the desk.
  return {
    'GET /permission': (call) => answer(permissions.pending(directoryOf(call))),
    'POST /session/{id}/permissions/{permissionID}': withBody(
      z.object({ response: responseSchema }),
      ({ response }, { params: { permissionID = '' } }) =>
        permissions.reply(permissionID, response) ? done : notFound(`permission ${permissionID}`),
    ),
    'POST /permission/{permissionID}/reply': withBody(
      z.object({ reply: responseSchema, message: z.string().optional() }),
      ({ reply, message }, { params: { permissionID = '' } }) =>
        permissions.reply(permissionID, reply, message) ? done : notFound(`permission ${permissionID}`),
    ),
    'GET /api/permission/saved': ({ query }) => answer({ data: permissions.saved(query.get('projectID') ?? '') }),
    'DELETE /api/permission/saved/{id}': ({ params: { id = '' } }) =>
      permissions.forget(id) ? done : notFound(`saved permission ${id}`),

    'GET /question': (call) => answer(questions.pending(directoryOf(call))),
    'POST /question/{requestID}/reply': withBody(
      z.object({ answers: z.array(z.array(z.string())) }),
      ({ answers }, { params: { requestID = '' } }) =>
        questions.reply(requestID, answers) ? done : notFound(`question ${requestID}`),
    ),
  };
}
