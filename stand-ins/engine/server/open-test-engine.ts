/*
 * Starts an engine in a temporary folder for one test and gives the test the means to talk to it.
 * The configuration goes through a real file and requests through `fetch`, as the application
 * would do it. The event stream is opened before the first conversation is made and fills one
 * shared array, which `idle` counts in. The server closes when the test finishes.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { CONFIG_VARIABLE } from '../protocol.ts';
import type { AnyJson, TestModel } from '../turns/serve-test-model.ts';
import { startEngineServer } from './engine-server.ts';

interface TestEngineOptions {
  readonly model: TestModel;
  /** What an engine before this one left. */
  readonly dataFolder?: string;
  readonly permission?: object;
  readonly continuesAfterRefusal?: boolean;
  /**
   * With 8000 the model gets a context of 8000 and an output of 2000. Left out, no limit is
   * written at all.
   */
  readonly contextWindow?: number;
  /** The source of a plugin. */
  readonly plugin?: string;
}

const PASSWORD = 'secret';
/**
 * Tries again every 5 ms and gives up after 5 seconds.
 */
const PATIENCE = { timeout: 5000, interval: 5 };

/** The real engine over HTTP, until the test is over. */
export async function openTestEngine(options: TestEngineOptions) {
  const { model, permission = {}, continuesAfterRefusal = true, contextWindow, plugin } = options;
  const home = mkdtempSync(join(tmpdir(), 'orvanta-engine-'));
  // A test can pass the `dataFolder` of an earlier engine to see what a new one makes of it;
  // otherwise the folder is fresh.
  const { dataFolder = join(home, 'data') } = options;
  const directory = join(home, 'chat');
  mkdirSync(directory);
  const pluginFile = join(home, 'plugin.js');
  if (plugin) writeFileSync(pluginFile, plugin);
  // The names `box` and `clever` must stay the same as in `prompt` below, which asks for that
  // provider and model.
  const configuration = {
    default_agent: 'worker',
    agent: { worker: { mode: 'primary', prompt: 'You are a test' } },
    permission,
    plugin: plugin ? [pluginFile] : [],
    enabled_providers: ['box'],
    provider: {
      box: {
        options: { baseURL: model.baseURL, chunkTimeout: 5000 },
        models: {
          clever: {
            name: 'Clever',
            modalities: { input: ['text', 'image'] },
            ...(contextWindow && { limit: { context: contextWindow, output: contextWindow / 4 } }),
          },
        },
      },
    },
    experimental: { continue_loop_on_deny: continuesAfterRefusal },
  };
  const file = join(home, 'engine.json');
  writeFileSync(file, JSON.stringify(configuration));
  const server = await startEngineServer({
    port: 0,
    password: PASSWORD,
    dataFolder,
    environment: { [CONFIG_VARIABLE]: file },
  });
  onTestFinished(() => server.close());

  const authorization = `Basic ${Buffer.from(`opencode:${PASSWORD}`).toString('base64')}`;
  const ask = async (route: string, body?: unknown, headers = { authorization }): Promise<AnyJson> => {
    // A route is written as in the route tables: "POST /session" gives the method and the path.
    const [method = '', path] = route.split(' ');
    const url = new URL(path!, server.origin);
    // Each request names the chat folder, so conversations begun here and the lists of waiting
    // questions belong to the same directory.
    url.searchParams.set('directory', directory);
    const reply = await fetch(url, { method, headers, ...(body !== undefined && { body: JSON.stringify(body) }) });
    const text = await reply.text();
    // A reply without a body, such as the 204 of `prompt_async`, keeps its empty text, which
    // `JSON.parse` would throw on.
    return { status: reply.status, body: text && JSON.parse(text) };
  };

  const events: AnyJson[] = [];
  // Opened before the conversation is made, so that its `session.created` is among the events.
  const stream = await fetch(`${server.origin}/global/event`, { headers: { authorization } });
  // Runs beside the test without being awaited. The stream breaks when the server closes, and the
  // catch keeps that from failing the test as an unhandled rejection.
  void (async () => {
    let rest = '';
    for await (const text of stream.body!.pipeThrough(new TextDecoderStream())) {
      // A chunk may end in the middle of a frame. With one and a half frames, the first is parsed
      // and the half waits in `rest` for the next chunk.
      const frames = (rest + text).split('\n\n');
      rest = frames.pop()!;
      // Keeps the payload alone; the directory beside it in the frame is dropped.
      events.push(...frames.map((frame) => JSON.parse(frame.slice('data: '.length)).payload));
    }
  })().catch(() => {});

  const { body: session } = await ask('POST /session', {});
  const id: string = session.id;
  return {
    ask,
    /** Everything that the engine told so far. */
    events,
    directory,
    dataFolder,
    /** The conversation that every test begins with. */
    id,
    prompt: (text: string, more: object = {}, sessionID = id) =>
      ask(`POST /session/${sessionID}/prompt_async`, {
        model: { providerID: 'box', modelID: 'clever' },
        parts: [{ type: 'text', text }],
        ...more,
      }),
    messages: async (sessionID = id): Promise<AnyJson[]> => (await ask(`GET /session/${sessionID}/message`)).body,
    /** Until something is as the test wants it. */
    eventually: <Value>(expectation: () => Value | Promise<Value>) => vi.waitFor(expectation, PATIENCE),
    /** Until the conversation has ended so many turns. */
    idle: (turns = 1, sessionID = id) =>
      vi.waitFor(() => {
        // Counts from the start of the engine, not from this call: after a first turn, `idle(2)`
        // waits for the second, while `idle()` returns at once.
        const ends = events.filter(
          ({ type, properties }) => type === 'session.idle' && properties.sessionID === sessionID,
        );
        if (ends.length < turns) throw new Error(`${ends.length} of ${turns} turns have ended`);
      }, PATIENCE),
  };
}
