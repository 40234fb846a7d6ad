/*
 * Reads a task call from the plugin, checks its shape and answers with what the task tools return.
 */
import { z } from 'zod';
import { answerJson } from '../endpoint/answer-json.ts';
import type { Route } from '../endpoint/loopback-endpoint.ts';
import { chatSessionIdSchema, readPluginCall } from '../endpoint/read-plugin-call.ts';
import { answerTasksCall, type TaskToolsDeps } from './answer-tasks-call.ts';

const MAX_TASKS_BODY_BYTES = 32_768;

/**
 * An unreadable model becomes null and unreadable args become {}, so the tool itself can explain
 * what is lacking. A bad session, directory or tool fails the whole call.
 */
const callSchema = z.object({
  sessionID: chatSessionIdSchema,
  directory: z.string().min(1),
  model: z.string().min(1).nullable().catch(null),
  tool: z.string(),
  args: z.record(z.string(), z.unknown()).catch({}),
});

/** Where the agent's tools for scheduled tasks are answered. */
export function createTasksRoute(deps: TaskToolsDeps): Route {
  const rules = { schema: callSchema, limitBytes: MAX_TASKS_BODY_BYTES, unreadable: 'invalid_tasks_call' };
  return {
    async handle(request, response) {
      const call = await readPluginCall(request, response, rules);
      // Refusals also go out with status 200, as an error field.
      if (call) answerJson(response, 200, answerTasksCall(deps, call));
    },
  };
}
