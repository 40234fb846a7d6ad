import { afterAll, beforeAll, expect, test } from 'vitest';
import { asJsonObject } from '../src/contract/json-object.ts';
import { type LocalServer, startLocalServer } from '../stand-ins/local-server.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

const TOOL = { name: 'export', inputSchema: { type: 'object' }, annotations: { readOnlyHint: true } };
const ANSWER = 'долг '.repeat(60_000);

let service: LocalServer;
let server: OwnServer;
let app: RunningApp;
let calls = 0;

/** A connector's service whose only tool answers with 300,000 characters. */
const answers: Readonly<Record<string, () => object>> = {
  initialize: () => ({
    protocolVersion: '2025-03-26',
    capabilities: { tools: {} },
    serverInfo: { name: 'archive', version: '1' },
  }),
  'tools/list': () => ({ tools: [TOOL] }),
  'tools/call'() {
    calls += 1;
    return { content: [{ type: 'text', text: ANSWER }] };
  },
};

beforeAll(async () => {
  service = await startLocalServer({
    port: 0,
    routes: {
      'POST /mcp'({ body }) {
        const { id, method } = asJsonObject(body);
        const result = answers[String(method)]?.();
        return result ? { status: 200, body: { jsonrpc: '2.0', id, result } } : { status: 202 };
      },
    },
  });
  server = await startOwnServer({ settings: { wordMs: 5 } });
  await addArchive();
  app = await server.launch();
  await app.signIn(server.accounts.find(({ role }) => role === 'member'));
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
  await service.close();
});

async function addArchive(): Promise<void> {
  const admin = server.accounts.find(({ role }) => role === 'admin');
  const ask = (route: string, body?: object) => server.askAs(admin, route, body);
  const archive = { name: 'Архив', slug: 'archive', transport: 'http', config: { url: `${service.origin}/mcp` } };
  const made = await ask('POST /v1/admin/connectors', { ...archive, scope: { kind: 'box' } });
  const path = `/v1/admin/connectors/${made.id}/tools`;
  const [{ id, contentHash }] = (await ask(`GET ${path}`)).tools;
  await ask(`PATCH ${path}/${id}`, { approved: true, contentHash });
}

test('a connector’s tool that answers at great length is called once', async () => {
  const { page } = app;
  await app.say('вызови orvanta_archive-export {}');
  await app.stop.waitFor({ state: 'detached' });
  await page.getByText('ответил:').waitFor();
  expect(calls).toBe(1);
  expect(JSON.stringify(server.box.modelRequests().at(-1)?.body.messages)).toContain('The rest is cut');
});
