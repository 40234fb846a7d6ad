/*
 * Puts the model's questions to a person and holds the tool call open until the answers are in.
 * The tool asks for permission, then hands the questions to the desk, which parks them in a
 * waiting room and publishes an event. A reply under the request's id settles the promise that the
 * tool awaits. The waiting requests live in the room, so the tool and whoever replies must share
 * one desk.
 */
import { z } from 'zod';
import { identifier } from '../conversations/identifier.ts';
import { createWaitingRoom } from '../permissions/waiting-room.ts';
import type { EventFeed, QuestionRequest } from '../server/event-feed.ts';
import { defineTool } from './engine-tool.ts';

/** Where the model's questions wait for the person's answers. */
export interface QuestionDesk {
  /** One list of answers a question; all of them are empty when the person put the questions aside. */
  ask(
    request: Omit<QuestionRequest, 'id'> & { readonly directory: string; readonly abort: AbortSignal },
  ): Promise<readonly (readonly string[])[]>;
  pending(directory: string): readonly QuestionRequest[];
  /** False when nobody waits under that id. */
  reply(id: string, answers: readonly (readonly string[])[]): boolean;
  drop(sessionID: string): void;
}

export function createQuestionDesk({ events }: { readonly events: Pick<EventFeed, 'publish'> }): QuestionDesk {
  const room = createWaitingRoom<QuestionRequest, readonly (readonly string[])[]>((directory, { id, sessionID }) =>
    events.publish(directory, 'question.rejected', { sessionID, requestID: id }),
  );

  return {
    async ask({ directory, abort, ...asked }) {
      // A call that is already aborted ends here, before an event shows anybody a question with no
      // asker.
      abort.throwIfAborted();
      const request: QuestionRequest = { id: identifier('que'), ...asked };
      // Parked before the event goes out, so that even a reply sent at once finds the request.
      // Awaiting here would hang, since nobody has heard of the question yet.
      const answers = room.wait(directory, request, abort);
      events.publish(directory, 'question.asked', request);
      return answers;
    },
    pending: room.pending,
    reply(id, answers) {
      const asked = room.take(id);
      if (!asked) return false;
      const { sessionID } = asked.request;
      // Published before the promise settles, so the event goes out ahead of the tool's next step.
      events.publish(asked.directory, 'question.replied', { sessionID, requestID: id, answers });
      asked.answer(answers);
      return true;
    },
    drop: room.drop,
  };
}

const questionSchema = z.object({
  question: z.string().min(1).describe('The whole question'),
  header: z.string().min(1).describe('A title of a few words'),
  options: z.array(z.object({ label: z.string().min(1), description: z.string() })).describe('Answers to pick from'),
  multiple: z.boolean().default(false).describe('Several options may be picked'),
  custom: z.boolean().default(true).describe('The person may answer in their own words'),
});

export const questionTool = (desk: QuestionDesk) =>
  defineTool({
    id: 'question',
    description: 'Asks the person, and waits for the answer. Use it when you can’t go on without knowing.',
    args: { questions: z.array(questionSchema).min(1) },
    async execute({ questions }, call) {
      await call.ask({ permission: 'question', patterns: ['*'], always: ['*'], metadata: {} });
      const { sessionID, messageID, callID, directory, abort } = call;
      const answers = await desk.ask({ sessionID, directory, abort, questions, tool: { messageID, callID } });
      const output = questions.map(({ question }, index) => {
        // Answers belong to questions by position. With [['A', 'B'], []] the first question gets
        // "A, B" and the second the text that sends the model on alone; a missing list counts as
        // an empty one.
        const given = answers[index] ?? [];
        return `${question}\n${given.length > 0 ? given.join(', ') : '(no answer: decide by yourself)'}`;
      });
      return { title: questions[0]!.header, output: output.join('\n\n'), metadata: { answers } };
    },
  });
