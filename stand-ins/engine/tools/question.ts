/*
 * Turns the model's questions into one request on the desk and waits there until it is settled.
 * The answers go back twice: as text for the model and as the unchanged lists in the metadata.
 */
import { z } from 'zod';
import type { QuestionDesk } from '../questions/question-desk.ts';
import { defineTool } from './define-tool.ts';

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
      // A refusal throws here, so the desk never hears of the questions.
      await call.ask({ permission: 'question', patterns: ['*'], always: ['*'], metadata: {} });
      const { sessionID, messageID, callID, directory, abort } = call;
      const answers = await desk.ask({ sessionID, directory, abort, questions, tool: { messageID, callID } });
      const output = questions.map(({ question }, index) => {
        // Matched by index, so the desk must keep the order of the questions. A list that is
        // missing or empty becomes the "no answer" text.
        const given = answers[index] ?? [];
        return `${question}\n${given.length > 0 ? given.join(', ') : '(no answer: decide by yourself)'}`;
      });
      // The first question exists because the schema demands at least one.
      return { title: questions[0]!.header, output: output.join('\n\n'), metadata: { answers } };
    },
  });
