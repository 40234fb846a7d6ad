/*
 * Keeps the model's questions in a waiting room until a reply comes. The room, the event and the
 * reply share one id.
 */
import { identifier } from '../conversations/identifier.ts';
import { createWaitingRoom } from '../permissions/waiting-room.ts';
import type { EventFeed } from '../server/event-feed.ts';
import type { QuestionDesk, QuestionRequest } from './question-desk.ts';

export function createQuestionDesk({ events }: { readonly events: Pick<EventFeed, 'publish'> }): QuestionDesk {
  const room = createWaitingRoom<QuestionRequest, readonly (readonly string[])[]>((directory, { id, sessionID }) =>
    events.publish(directory, 'question.rejected', { sessionID, requestID: id }),
  );

  return {
    async ask({ directory, abort, ...asked }) {
      abort.throwIfAborted();
      const request: QuestionRequest = { id: identifier('que'), ...asked };
      // The wait stands before the event goes out: publishing calls its listeners at once, and a
      // reply can only find what is already in the room.
      const answers = room.wait(directory, request, abort);
      events.publish(directory, 'question.asked', request);
      return answers;
    },
    pending: room.pending,
    reply(id, answers) {
      const asked = room.take(id);
      // An unknown id ends here, before any event, and the route makes a 404 of it.
      if (!asked) return false;
      const { sessionID } = asked.request;
      events.publish(asked.directory, 'question.replied', { sessionID, requestID: id, answers });
      asked.answer(answers);
      return true;
    },
    drop: room.drop,
  };
}
