/*
 * Maps the HTTP routes for conversations, messages and parts onto the conversation store.
 * `withSession` first turns the id in the path into a conversation or a 404, then `withBody`
 * checks the body, and only then does a handler run. Handlers that take messages away look at the
 * running turns first, and deleting stops those turns before anything is removed.
 */
import { z } from 'zod';
import type { Routes } from '../../local-server.ts';
import type { Conversations } from '../conversations/conversations.ts';
import { forkConversation } from '../conversations/fork-conversation.ts';
import type { PermissionDesk } from '../permissions/permission-desk.ts';
import type { QuestionDesk } from '../tools/question-desk.ts';
import type { Turns } from '../turns/turns.ts';
import { answer, busy, directoryOf, done, notFound, withBody, withSession } from './replies.ts';
import { metadataSchema, textPartSchema } from './turn-routes.ts';

interface ConversationRoutesDeps {
  readonly conversations: Conversations;
  readonly turns: Turns;
  readonly permissions: PermissionDesk;
  readonly questions: QuestionDesk;
}

/**
 * A key may be missing but not undefined, so the change holds just the fields that were sent. An
 * empty body passes too.
 */
const changeSchema = z.object({
  title: z.string().exactOptional(),
  metadata: metadataSchema.exactOptional(),
});
const moveSchema = z.object({ sessionID: z.string(), destination: z.object({ directory: z.string().min(1) }) });
/**
 * The literal type of the text part stays in force, so a file part sent here is refused with 400.
 */
const placedPartSchema = textPartSchema.extend({ id: z.string(), messageID: z.string(), sessionID: z.string() });

/** Conversations and their messages, apart from asking the model anything. */
export function conversationRoutes({ conversations, turns, permissions, questions }: ConversationRoutesDeps): Routes {
  // The presence of the id decides, whatever its status says: a conversation that waits for a
  // retry is busy as well.
  const isBusy = (id: string) => id in turns.statuses();
  // Looks through this one conversation, so a message id from another conversation counts as
  // missing.
  const hasMessage = (sessionID: string, messageID: string) =>
    conversations.entries(sessionID).some(({ info }) => info.id === messageID);

  return {
    'GET /session': () => answer(conversations.sessions()),
    'POST /session': withBody(changeSchema, (wanted, call) =>
      answer(conversations.begin({ ...wanted, directory: directoryOf(call) })),
    ),
    'GET /session/status': () => answer(turns.statuses()),
    'GET /session/{id}': withSession(conversations, answer),
    'PATCH /session/{id}': withSession(conversations, ({ id }, call) =>
      withBody(changeSchema, (change) => answer(conversations.change(id, change)))(call),
    ),
    'DELETE /session/{id}': withSession(conversations, async ({ id }) => {
      // Its end is told before the conversation is gone: the application counts what is busy.
      const family = conversations.withSubtasks(id);
      // All stops must succeed before the first removal. If one rejects, the loop below doesn't
      // run and the whole family stays.
      await Promise.all(family.map((member) => turns.stop(member.id)));
      for (const member of family) {
        permissions.drop(member.id);
        questions.drop(member.id);
        conversations.remove(member.id);
      }
      return done;
    }),
    'POST /session/{id}/fork': withSession(conversations, (session, call) =>
      withBody(z.object({ messageID: z.string().optional() }), ({ messageID }) =>
        messageID && !hasMessage(session.id, messageID)
          ? notFound(`message ${messageID}`)
          : answer(forkConversation(conversations, session, messageID)),
      )(call),
    ),
    'POST /session/{id}/revert': withSession(conversations, ({ id }, call) =>
      withBody(z.object({ messageID: z.string() }), ({ messageID }) => {
        // Busy is checked first: during a turn even an unknown message gets 409, not 404.
        if (isBusy(id)) return busy;
        if (!hasMessage(id, messageID)) return notFound(`message ${messageID}`);
        conversations.takeBack(id, messageID);
        return done;
      })(call),
    ),
    'POST /session/{id}/unrevert': withSession(conversations, ({ id }) => {
      conversations.giveBack(id);
      return done;
    }),
    'POST /experimental/control-plane/move-session': withBody(moveSchema, ({ sessionID, destination }) => {
      // The id comes in the body, so `withSession` can't look it up; an empty result of the change
      // tells that the conversation is missing. The schema strips other keys, so the change holds
      // the directory alone.
      const moved = conversations.change(sessionID, destination);
      return moved ? answer(moved) : notFound(`conversation ${sessionID}`);
    }),

    'GET /session/{id}/message': withSession(conversations, ({ id }) => answer(conversations.entries(id))),
    'DELETE /session/{id}/message/{messageID}': withSession(conversations, ({ id }, { params }) => {
      const { messageID = '' } = params;
      // Here the missing message comes before busy, so an unknown id gets 404 even during a turn.
      if (!hasMessage(id, messageID)) return notFound(`message ${messageID}`);
      if (isBusy(id)) return busy;
      conversations.removeMessage(id, messageID);
      return done;
    }),
    'PATCH /session/{id}/message/{messageID}/part/{partID}': withSession(conversations, ({ id }, call) =>
      withBody(placedPartSchema, (part) => {
        const { messageID, partID } = call.params;
        const entry = conversations.entries(id).find(({ info }) => info.id === messageID);
        const known = entry?.parts.some((old) => old.id === partID);
        // The part must already exist in that message, and the body must name the same part as the
        // path. This route therefore changes parts and adds none.
        if (!known || part.id !== partID) return notFound(`part ${partID}`);
        // The ids of the path win over those in the body, so a saved part can't land in another
        // conversation or message. `entry` is there, since `known` is true only when it was found.
        conversations.savePart({ ...part, sessionID: id, messageID: entry!.info.id });
        return answer(part);
      })(call),
    ),
  };
}
