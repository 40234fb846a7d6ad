import type { ServerResponse } from 'node:http';
import { onTestFinished } from 'vitest';
import { startLocalServer } from '../../local-server.ts';

// biome-ignore lint/suspicious/noExplicitAny: by reading an answer a test says what it expects there.
export type AnyJson = any;

/** What the model does when it is asked: a status, or a stream that ends as told. */
export interface ModelAnswer {
  readonly status?: number;
  readonly headers?: Record<string, string>;
  readonly body?: unknown;
  readonly chunks?: readonly AnyJson[];
  readonly end?: 'done' | 'cut' | 'silence';
}

const delta = (content: object, finish_reason: string | null = null): AnyJson => ({
  choices: [{ index: 0, delta: content, finish_reason }],
});

const usage = (tokens: number): AnyJson => ({
  choices: [],
  usage: { prompt_tokens: tokens - 10, completion_tokens: 10, total_tokens: tokens },
});

export function says(
  text: string,
  {
    tokens = 100,
    reason = 'stop',
    end = 'done',
  }: { tokens?: number; reason?: string; end?: 'done' | 'cut' | 'silence' } = {},
): ModelAnswer {
  const words = text.match(/\S+\s*/g)!.map((content) => delta({ content }));
  return { end, chunks: end === 'done' ? [...words, delta({}, reason), usage(tokens)] : words };
}

export function calls(made: readonly (readonly [tool: string, args: object])[], { tokens = 100 } = {}): ModelAnswer {
  const pieces = made.flatMap(([name, args], index) => {
    const [first, second] = [JSON.stringify(args).slice(0, 5), JSON.stringify(args).slice(5)];
    return [
      delta({ tool_calls: [{ index, id: `call_${name}_${index}`, function: { name, arguments: first } }] }),
      delta({ tool_calls: [{ index, function: { arguments: second } }] }),
    ];
  });
  return { chunks: [...pieces, delta({}, 'tool_calls'), usage(tokens)] };
}

export interface TestModel {
  readonly baseURL: string;
  /** The bodies of all requests so far. */
  readonly requests: AnyJson[];
}

/** A model that gives the answers in turn, or whatever the function makes of a request. */
export async function serveTestModel(
  answers: readonly ModelAnswer[] | ((request: AnyJson) => ModelAnswer),
): Promise<TestModel> {
  const requests: AnyJson[] = [];
  const server = await startLocalServer({
    port: 0,
    routes: {
      'POST /chat/completions': ({ body }) => {
        const answer = typeof answers === 'function' ? answers(body) : answers[requests.length];
        requests.push(body);
        if (!answer) return { status: 400, body: { error: 'The test has no further answer' } };
        if (answer.status) return { ...answer, status: answer.status };
        return (response) => stream(response, answer);
      },
    },
  });
  onTestFinished(() => server.close());
  return { baseURL: server.origin, requests };
}

function stream(response: ServerResponse, { chunks = [], end = 'done' }: ModelAnswer): void {
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  for (const chunk of chunks) response.write(`data: ${JSON.stringify(chunk)}\n\n`);
  if (end === 'done') response.end('data: [DONE]\n\n');
  // What was written has to leave first.
  if (end === 'cut') setTimeout(() => response.destroy(), 20);
}
