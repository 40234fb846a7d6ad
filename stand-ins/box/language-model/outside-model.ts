import { request as askPlainly, type IncomingMessage, type ServerResponse } from 'node:http';
import { request as askSecurely } from 'node:https';
import { z } from 'zod';
import type { Stream } from '../../local-server.ts';
import type { ChatRequest } from './chat-request.ts';

/** A real model that answers in place of the practice model. */
export interface OutsideModel {
  /** OpenAI-compatible, with or without the path of chat completions. */
  readonly url: string;
  readonly key: string;
  readonly name: string;
}

const COMPLETIONS_PATH = '/chat/completions';

/** All three settings name one, none of them none. */
export function outsideModelIn(env: NodeJS.ProcessEnv): OutsideModel | null {
  const [url, key, name] = ['URL', 'KEY', 'NAME'].map((part) => env[`STAND_MODEL_${part}`]?.trim());
  if (!url && !key && !name) return null;
  if (!url || !key || !name) throw new Error('STAND_MODEL_URL, STAND_MODEL_KEY and STAND_MODEL_NAME belong together');
  if (!URL.canParse(url)) throw new Error('STAND_MODEL_URL is no address');
  return { url, key, name };
}

function completionsAt(url: string): URL {
  const address = new URL(url);
  if (!address.pathname.endsWith(COMPLETIONS_PATH)) {
    address.pathname = address.pathname.replace(/\/*$/, COMPLETIONS_PATH);
  }
  return address;
}

const answerSchema = z.object({ choices: z.array(z.object({ message: z.object({ content: z.string() }) })).min(1) });
const WHOLE_ANSWER_TIMEOUT_MS = 120_000;

/** Its whole answer to one question; null when there is none. */
export async function askOutsideModelOnce(
  messages: ChatRequest['messages'],
  { url, key, name }: OutsideModel,
): Promise<string | null> {
  try {
    const reply = await fetch(completionsAt(url), {
      method: 'POST',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      body: JSON.stringify({ model: name, messages, stream: false }),
      signal: AbortSignal.timeout(WHOLE_ANSWER_TIMEOUT_MS),
    });
    const answer = reply.ok ? answerSchema.safeParse(await reply.json()) : undefined;
    return answer?.data?.choices[0]?.message.content.trim() || null;
  } catch {
    return null;
  }
}

/** Streams its answer back as it comes. The key goes there and nowhere else. */
export function askOutsideModel(question: ChatRequest, { url, key, name }: OutsideModel): Stream {
  return (response) => {
    const refuse = (message: string, code?: string) => {
      if (response.headersSent) return void response.destroy();
      response.writeHead(502, { 'content-type': 'application/json' }).end(JSON.stringify({ error: { message, code } }));
    };
    const address = completionsAt(url);
    // A request of this kind waits as long as the model takes to begin.
    const asking = (address.protocol === 'https:' ? askSecurely : askPlainly)(address, {
      method: 'POST',
      agent: false,
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
    });
    asking.on('error', ({ code }: NodeJS.ErrnoException) => refuse(`The outside model can't be reached: ${code}`));
    asking.on('response', (answer) => {
      // To the asker that status would say that its own session has ended.
      if (answer.statusCode === 401)
        return refuse("The outside model didn't take the key of this box", 'invalid_api_key');
      passBack(answer, response, key).catch(() => response.destroy());
    });
    response.on('close', () => asking.destroy());
    asking.end(JSON.stringify({ ...question, model: name }));
  };
}

async function passBack(answer: IncomingMessage, response: ServerResponse, key: string): Promise<void> {
  const { 'content-type': type = 'application/json' } = answer.headers;
  response.writeHead(answer.statusCode ?? 502, { 'content-type': type, 'cache-control': 'no-store' });
  // Whole lines: the key that a refusal may repeat could stand on the border of two pieces.
  let held = '';
  const hidden = (text: string) => text.replaceAll(key, '[removed]');
  for await (const piece of answer.setEncoding('utf8') as AsyncIterable<string>) {
    const end = piece.lastIndexOf('\n') + 1;
    if (end > 0) response.write(hidden(held + piece.slice(0, end)));
    held = end > 0 ? piece.slice(end) : held + piece;
  }
  response.end(hidden(held));
}
