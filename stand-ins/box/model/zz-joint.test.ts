/*
 * Runs the engine server against a test box and prints what each conversation produced. A config
 * file and a small plugin point the engine at the box for models and tools, both with a member's
 * token; scripted messages then go through the engine's HTTP routes one after another. The box and
 * the token come first, as their values are written into those files, and the files must exist
 * before the server starts. The result is the printed transcript.
 */
import { mkdirSync, mkdtempSync, writeFileSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test, vi } from 'vitest';
import { openTestBox } from '../open-test-box.ts';

test('joint', async () => {
  const { box, tokenOf, signIn } = await openTestBox({ examples: true });
  const token = await tokenOf('member');
  // The cast to string keeps the type checker from resolving the module, so what comes out is
  // untyped.
  const { startEngineServer } = await import('../../engine/server/engine-server.ts' as string);
  const { CONFIG_VARIABLE } = await import('../../engine/protocol.ts' as string);
  // The second model is taken by its place, so the order in which the box lists models matters
  // here.
  const models = (await (await signIn('member'))('GET /v1/models')).body.models;
  const small = models[1].id;
  const home = mkdtempSync(join(tmpdir(), 'joint-'));
  const directory = join(home, 'chat');
  mkdirSync(directory);
  writeFileSync(join(home, 'plugin.mjs'), `export const P = { server: async () => ({ 'chat.headers': async (i, o) => { o.headers.authorization = 'Bearer ${token}'; } }) };`);
  const file = join(home, 'engine.json');
  writeFileSync(file, JSON.stringify({
    default_agent: 'worker', agent: { worker: { mode: 'primary', prompt: 'You are a test' }, general: { prompt: 'x' } }, permission: { '*': 'allow' },
    plugin: [join(home, 'plugin.mjs')],
    enabled_providers: ['box'],
    mcp: { orvanta: { type: 'remote', url: `${box.origin}/v1/mcp`, enabled: true, headers: { authorization: `Bearer ${token}` }, oauth: false, timeout: 5000 } },
    provider: { box: { options: { baseURL: `${box.origin}/v1/inference`, chunkTimeout: 5000 }, models: {
      practice: { name: 'Clever', modalities: { input: ['text'] }, limit: { context: 128000, output: 16000 } },
      [small]: { name: 'S', modalities: { input: ['text'] }, limit: { context: 6000, output: 1500 } },
    } } },
    experimental: { continue_loop_on_deny: true },
  }));
  const server = await startEngineServer({ port: 0, password: 's', dataFolder: join(home, 'data'), environment: { ...process.env, [CONFIG_VARIABLE]: file } });
  onTestFinished(() => server.close());
  const authorization = `Basic ${Buffer.from('opencode:s').toString('base64')}`;
  // Splits a route at its space: 'POST /session' gives the method POST and the path /session. An
  // empty reply comes back as an empty string, since JSON.parse would throw on it.
  const ask = async (route: string, body?: unknown) => {
    const [method = '', path] = route.split(' ');
    const url = new URL(path!, server.origin);
    url.searchParams.set('directory', directory);
    const reply = await fetch(url, { method, headers: { authorization }, ...(body !== undefined && { body: JSON.stringify(body) }) });
    const text = await reply.text();
    return text && JSON.parse(text);
  };
  await new Promise((r) => setTimeout(r, 500));
  const say = async (text: string, modelID = 'practice', id?: string) => {
    id ??= (await ask('POST /session', {})).id as string;
    await ask(`POST /session/${id}/prompt_async`, { model: { providerID: 'box', modelID }, parts: [{ type: 'text', text }] });
    // In a continued session the previous finished answer is still the last message at first, and
    // a poll without this pause could take it for the new one.
    await new Promise((r) => setTimeout(r, 300));
    await vi.waitFor(async () => {
      const qs = await ask('GET /question');
      // A turn that asks something waits for a reply, so each pending question gets the same one.
      // Anything but a list is skipped.
      for (const q of Array.isArray(qs) ? qs : []) await ask(`POST /question/${q.id}/reply`, { answers: [['Коротким']] });
      const ms = await ask(`GET /session/${id}/message`);
      const last = ms.at(-1);
      // A message with a tool part isn't the end of the turn. Throwing makes waitFor try again
      // every 100 ms; after 40 seconds the catch logs the last state and the transcript is still
      // printed.
      if (last?.info.role !== 'assistant' || !last.info.time.completed || last.parts.some((p: any) => p.type === 'tool')) throw new Error(JSON.stringify(last).slice(0, 400));
    }, { timeout: 40000, interval: 100 }).catch((e: unknown) => console.log('NOT DONE', String(e)));
    const ms = await ask(`GET /session/${id}/message`);
    console.log('=====', text, '\n' + ms.map((m: any) => `${m.info.role}${m.info.summary ? ' SUMMARY' : ''} ${JSON.stringify(m.info.tokens ?? '')} ${JSON.stringify(m.info.error ?? '')}: ` + m.parts.map((p: any) => p.type === 'text' ? p.text.slice(0, 500) : p.type === 'tool' ? `[${p.tool} ${JSON.stringify(p.state).slice(0, 300)}]` : p.type).join(' | ')).join('\n'));
    return id;
  };
  await say('Привет');
  await say('план');
  await say('спроси');
  await say('подзадача: таблица');
  await say('вызови write {"filePath":"заметка.md","content":"раз"}\nвызови read {"filePath":"заметка.md"}');
  await say('вызови вместе\nвызови orvanta_search_tools {"query":"сделки"}\nвызови orvanta_call_tool {"name":"crm-add_note","arguments":{"deal":"101","text":"a"}}');
  await say('ошибка обрыв');
  // The returned id keeps the next three messages in this session, so four long answers pile up
  // against the limit of 6000 tokens set above.
  const id = await say('длинно 300', small);
  for (let i = 0; i < 3; i += 1) await say('длинно 300', small, id);
}, 200000);
