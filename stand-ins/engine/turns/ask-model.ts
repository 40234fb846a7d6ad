/*
 * Sends one step to the model and writes the reply into the given answer as it streams in. Plugins
 * first change copies of the tool definitions, the messages and the system text, and a single
 * request body is built from the results. That body serves every attempt, while the headers are
 * asked for anew each time. The returned calls are left for the caller to run.
 */
import type { EngineConfiguration } from '../configuration/engine-configuration.ts';
import type { Entry } from '../conversations/conversation.ts';
import type { Plugins } from '../plugins/plugin-hooks.ts';
import type { EngineTool } from '../tools/engine-tool.ts';
import { endedEarly } from './model-failure.ts';
import { modelMessages } from './model-messages.ts';
import { streamFromModel } from './stream-from-model.ts';
import type { Turn } from './turn.ts';
import { withRetries } from './with-retries.ts';
import type { WrittenAnswer, WrittenCall } from './written-answer.ts';

/**
 * Used for a model that the configuration doesn't know: it is taken to read nothing but text.
 */
const TEXT_ONLY: ReadonlySet<string> = new Set(['text']);

export interface AskModelDeps {
  readonly configuration: EngineConfiguration;
  readonly plugins: Plugins;
}

export interface ModelRequest {
  readonly answer: WrittenAnswer;
  readonly entries: readonly Entry[];
  readonly system: readonly string[];
  readonly tools: readonly EngineTool[];
  /** Said after the conversation without being part of it. */
  readonly last?: string;
}

/** One step of the model, written as it comes in; the plugins see and change what is sent. */
export async function askModel(
  { configuration, plugins }: AskModelDeps,
  turn: Turn,
  { answer, entries, system, tools, last }: ModelRequest,
): Promise<readonly WrittenCall[]> {
  const { sessionID, agent, modelID } = answer.info;
  const model = configuration.model(modelID);

  const described = await Promise.all(
    tools.map(async ({ id, description, parameters }) => {
      // Plugins change this object in place, so its properties are read back only after the hook
      // has run. Promise.all keeps the tools in their order even if one hook takes longer.
      const definition = { description, jsonSchema: parameters };
      await plugins.run('tool.definition', { toolID: id }, definition);
      const { description: told, jsonSchema } = definition;
      return { type: 'function', function: { name: id, description: told, parameters: jsonSchema } };
    }),
  );
  // The list is copied, so a plugin that adds or drops messages doesn't alter the caller's
  // entries.
  const conversation = { messages: [...entries] };
  await plugins.run('experimental.chat.messages.transform', {}, conversation);
  const instructions = { system: [...system] };
  await plugins.run('experimental.chat.system.transform', { sessionID }, instructions);

  // Optional fields are left out rather than sent empty: a summary, which offers no tools, has no
  // tools field, and max_tokens needs a known limit.
  const body = {
    model: modelID,
    messages: [
      { role: 'system', content: instructions.system.join('\n\n') },
      ...modelMessages(conversation.messages, model?.inputs ?? TEXT_ONLY),
      ...(last ? [{ role: 'user', content: last }] : []),
    ],
    ...(described.length > 0 && { tools: described }),
    ...(model?.limit && { max_tokens: model.limit.output }),
    stream: true,
    stream_options: { include_usage: true },
  };
  const { baseURL, chunkTimeoutMs: silenceMs } = configuration.provider;
  const { signal } = turn;

  const stream = async () => {
    // Asked anew for each attempt: the person's token changes from time to time.
    const output = { headers: {} };
    await plugins.run('chat.headers', { sessionID, agent, modelID }, output);
    const pieces = streamFromModel({ baseURL, headers: output.headers, body, silenceMs, signal });
    for await (const piece of pieces) answer.take(piece);
    // A stream can end without a fault and still be incomplete, for example at the length limit.
    // Thrown in here, such an ending goes through withRetries like any other failure.
    const failure = endedEarly(answer.reason);
    if (failure) throw failure;
    return answer.endOfText();
  };
  // Text of a broken attempt is already in the answer, so it has to start over, or the next
  // attempt's text would follow it.
  return withRetries(turn, stream, () => answer.startOver());
}
