/*
 * Serves chat completions whose tool calls are dictated by the conversation itself: `orderOf`
 * writes the steps into a user's message, and the server reads them back from each request and
 * streams the step that is due. Nothing is remembered between requests, since progress is counted
 * from the messages.
 */
import { callsOf, chatRequestSchema, textsOf } from '../stand-ins/box/language-model/chat-request.ts';
import { createCompletionWriter } from '../stand-ins/box/language-model/stream-answer.ts';
import { startLocalServer } from '../stand-ins/local-server.ts';

export type ToolCall = readonly [tool: string, input: object];

/** Has the model make these calls: those of one step side by side, one step after another. */
export const orderOf = (...steps: readonly (readonly ToolCall[])[]) => `Шаги ${JSON.stringify(steps)}`;
const ORDER = /^Шаги (.+)$/m;

/** A model that does what the latest message orders, whatever that is. */
export async function startStepsModel() {
  const server = await startLocalServer({
    port: 0,
    routes: {
      'POST /chat/completions': ({ body }) => {
        const { messages, tools = [] } = chatRequestSchema.parse(body);
        const orders = messages.map((message) =>
          message.role === 'user' ? ORDER.exec(textsOf(message).join('\n'))?.[1] : undefined,
        );
        // Without any order this is -1, the steps are empty and the answer is plain text.
        const latest = orders.findLastIndex((order) => order !== undefined);
        // Each message with calls since the order is one step done. For two steps, none sends the
        // first, one sends the second, and two finds no step left and ends with the text.
        const done = messages.slice(latest).filter((message) => callsOf(message).length > 0).length;
        const steps: readonly (readonly ToolCall[])[] = JSON.parse((tools.length > 0 && orders[latest]) || '[]');
        return (response) => {
          const answer = createCompletionWriter(response, 'steps', 10);
          for (const [tool, input] of steps[done] ?? []) answer.call(tool, JSON.stringify(input));
          if (!steps[done]) answer.write('content', 'Готово.');
          answer.end(false);
        };
      },
    },
  });
  return { settings: { outsideModel: { url: server.origin, key: 'longenough', name: 'steps' } }, close: server.close };
}
