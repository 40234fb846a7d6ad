import { z } from 'zod';
import type { Routes } from '../../local-server.ts';
import type { Conversations } from '../conversations/conversations.ts';
import type { Turns } from '../turns/turns.ts';
import { partsSchema } from './part-schemas.ts';
import { answer, busy, done, failed, withBody, withSession } from './replies.ts';

const modelSchema = z.object({ providerID: z.string(), modelID: z.string() });
const promptSchema = z.object({
  model: modelSchema,
  system: z.string().optional(),
  parts: partsSchema,
  tools: z.record(z.string(), z.boolean()).optional(),
});
const noteSchema = z.object({ noReply: z.literal(true), parts: partsSchema });

/** What has the model work, and what stops it. */
export function turnRoutes(conversations: Conversations, turns: Turns): Routes {
  return {
    'POST /session/{id}/prompt_async': withSession(conversations, ({ id }, call) =>
      withBody(promptSchema, (prompt) => {
        void turns.ask(id, prompt);
        return { status: 204 };
      })(call),
    ),
    'POST /session/{id}/message': withSession(conversations, ({ id }, call) =>
      withBody(noteSchema, ({ parts }) => answer(turns.note(id, parts)))(call),
    ),
    'POST /session/{id}/abort': withSession(conversations, async ({ id }) => {
      await turns.stop(id);
      return done;
    }),
    // Answers when the summary is written, however long that takes.
    'POST /session/{id}/summarize': withSession(conversations, ({ id }, call) =>
      withBody(modelSchema, async (model) => {
        if (id in turns.statuses()) return busy;
        const failure = await turns.compact(id, model);
        return failure ? failed(failure.data.message) : done;
      })(call),
    ),
  };
}
