/*
 * Lets the application list what waits for the person and send the answers back. Lists are taken
 * by the directory of the request, replies go by the id in the path, and a desk that returns false
 * for an id makes a 404.
 */
import { z } from 'zod';
import type { Routes } from '../../local-server.ts';
import type { PermissionDesk } from '../permissions/permission-desk.ts';
import type { QuestionDesk } from '../questions/question-desk.ts';
import { answer, directoryOf, done, notFound, withBody } from './replies.ts';

/**
 * The same three words as `PermissionResponse`; any other gets 400 from `withBody`.
 */
const responseSchema = z.enum(['once', 'always', 'reject']);

/** What waits for the person: permissions and the model's questions. */
export function deskRoutes(permissions: PermissionDesk, questions: QuestionDesk): Routes {
  // Both permission replies end in the same desk method; only the second can carry a message.
  // Answers to questions are a list for each question: [["Yes"], ["A", "B"]] answers two, the
  // second with two choices.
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
