/*
 * Takes the whole plan from the model and hands it back as text and metadata; nothing is kept here
 * between calls.
 */
import { z } from 'zod';
import { defineTool } from './engine-tool.ts';

const todoSchema = z.object({
  content: z.string().min(1).describe('What is to be done, in the words of the person'),
  status: z.enum(['pending', 'in_progress', 'completed', 'cancelled']),
});

export const todowriteTool = defineTool({
  id: 'todowrite',
  description:
    'Keeps the plan of a longer task, which the person sees. Give the whole list each time, with one step in progress.',
  args: { todos: z.array(todoSchema) },
  async execute({ todos }, call) {
    await call.ask({ permission: 'todowrite', patterns: ['*'], always: ['*'], metadata: {} });
    // Completed and cancelled steps don't count: two pending, one in progress and one cancelled
    // give "3 left".
    const left = todos.filter(({ status }) => status === 'pending' || status === 'in_progress').length;
    return { title: `${left} left`, output: JSON.stringify(todos), metadata: { todos } };
  },
});
