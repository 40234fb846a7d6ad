import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startLocalServer } from '../../local-server.ts';
import { newSecret } from '../accounts/sessions.ts';
import { type AnyJson, openTestBox } from '../open-test-box.ts';

/** As an engine does, with whatever token the person has by then. */
async function connectClient(origin: string, token: () => string): Promise<Client> {
  const client = new Client({ name: 'test', version: '1' });
  await client.connect(
    new StreamableHTTPClientTransport(new URL(`${origin}/v1/mcp`), {
      fetch: (url, init) => {
        const headers = new Headers(init?.headers);
        headers.set('authorization', `Bearer ${token()}`);
        return fetch(url, { ...init, headers });
      },
    }),
  );
  onTestFinished(() => client.close());
  return client;
}

async function openGateway() {
  const { box, signIn, tokenOf } = await openTestBox({ examples: true });
  const anna = await signIn('member');
  const { connectors } = (await anna('GET /v1/connectors')).body;
  const connection = (slug: string) => {
    const { id } = connectors.find((connector: AnyJson) => connector.slug === slug);
    return `/v1/connectors/${id}/connection`;
  };
  await anna(`DELETE ${connection('crm')}`);
  let token = await tokenOf('member');
  const client = await connectClient(box.origin, () => token);
  const changed = vi.fn();
  client.setNotificationHandler(ToolListChangedNotificationSchema, changed);
  return {
    box,
    client,
    changed,
    names: async () => (await client.listTools()).tools.map(({ name }) => name),
    call: async (name: string, args: object) => {
      const { content, isError } = (await client.callTool({ name, arguments: { ...args } })) as AnyJson;
      return isError ? content[0].text : JSON.parse(content[0].text);
    },
    connectCrm: (key: string) => anna(`PUT ${connection('crm')}`, { values: { key } }),
    async signInTo(slug: string) {
      const { authorizeUrl } = (await anna(`POST ${connection(slug)}`)).body;
      await fetch(authorizeUrl, { method: 'POST', body: new URLSearchParams({ answer: 'allow' }) });
    },
    async statusOf(slug: string) {
      const { connectors: now } = (await anna('GET /v1/connectors')).body;
      return now.find((connector: AnyJson) => connector.slug === slug).connection.status;
    },
    async changeSession() {
      token = await tokenOf('member');
    },
    async becomeAdministrator() {
      token = await tokenOf('admin');
    },
  };
}

test('a service is there for the assistant as soon as the person has connected it', async () => {
  const { client, changed, names, call, connectCrm, statusOf, changeSession, becomeAdministrator } =
    await openGateway();
  expect(client.getInstructions()).toContain('search_tools');
  expect(await names()).toEqual(['search_tools', 'call_tool', 'directory-find_employee', 'directory-list_absences']);
  expect(await call('crm-find_deals', { query: '' })).toMatch(/^connector_not_connected:/);

  await connectCrm('demo-read-only');
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(1));
  // A notice can be lost, so it is repeated until the list has been asked for.
  await connectCrm('demo-read-only');
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(2));
  const { tools } = await client.listTools();
  const hints = tools.filter(({ name }) => name.startsWith('crm-')).map(({ annotations }) => annotations?.readOnlyHint);
  expect(hints).toEqual([true, false, false]);
  expect(await call('crm-add_note', { deal: '101', text: 'Позвонить' })).toMatch(/^read_only_access:/);

  await connectCrm('demo-withdrawn');
  expect(await call('crm-find_deals', { query: 'лес' })).toMatch(/^unauthorized:/);
  expect(await statusOf('crm')).toBe('key_rejected');

  await connectCrm('demo-key');
  await changeSession();
  const note = { name: 'crm-add_note', arguments: { deal: '101', text: 'Позвонить' } };
  expect(await call('call_tool', note)).toMatchObject({ id: '101', notes: ['Позвонить'] });
  expect(await call('crm-find_deals', { query: 'Северного леса мебель' })).toMatchObject([
    { id: '101', notes: ['Позвонить'] },
    { id: '105' },
  ]);
  expect(await call('crm-add_note', { deal: '101' })).toMatch(/^invalid_arguments: text/);
  expect(await call('crm-drop_everything', {})).toMatch(/^tool_not_available:/);

  const found = async (args: object) =>
    (await call('search_tools', args)).tools.map(({ kind, name }: AnyJson) => (kind ? `${kind} ${name}` : name));
  expect(await found({ query: 'добавить заметку к сделке' })).toContain('crm-add_note');
  expect(await found({ query: 'добавить заметку к сделке', readOnly: true })).not.toContain('crm-add_note');
  expect(await found({ query: 'проверить договор' })).toContain('skill contract-review');
  // Switched off by the person.
  expect(await found({ query: 'деловое письмо' })).not.toContain('skill business-letter');

  await becomeAdministrator();
  await expect(client.listTools()).rejects.toThrow('not found');
});

test('a sign-in is renewed once for all calls, until the service no longer lets the person in', async () => {
  const { box, call, signInTo, statusOf } = await openGateway();
  expect(await statusOf('projects')).toBe('expired');
  await signInTo('projects');
  const task = () => call('projects-get_task', { task: '2' });
  const known = expect.objectContaining({ title: 'Выбрать поставщика мебели' });
  expect(await task()).toEqual(known);
  box.toolService.endTokens();
  expect(await Promise.all([task(), task(), task()])).toEqual([known, known, known]);
  expect(await statusOf('projects')).toBe('active');

  box.toolService.endTokens(true);
  expect(await task()).toMatch(/^unauthorized:/);
  expect(await statusOf('projects')).toBe('expired');
  await signInTo('projects');
  expect(await task()).toEqual(known);
});

test('only the list of tools fails when told so', async () => {
  const { box, call, names } = await openGateway();
  const mend = box.fail('POST /v1/mcp#tools/list', { status: 503 });
  expect(await call('directory-list_absences', { date: '2026-03-05' })).toHaveLength(2);
  await expect(names()).rejects.toThrow('Error POSTing');
  mend();
  expect(await names()).toContain('search_tools');
});

/** An outside service whose only tool counts its calls, anew for each session. */
async function serveCounter() {
  const sessions = new Map<string, StreamableHTTPServerTransport>();
  const begin = async () => {
    const server = new McpServer({ name: 'counter', version: '1' });
    let calls = 0;
    server.registerTool('count', {}, () => ({ content: [{ type: 'text', text: String(++calls) }] }));
    const transport: StreamableHTTPServerTransport = new StreamableHTTPServerTransport({
      sessionIdGenerator: newSecret,
      onsessioninitialized: (id) => void sessions.set(id, transport),
      onsessionclosed: (id) => void sessions.delete(id),
    });
    await server.connect(transport);
    return transport;
  };
  const server = await startLocalServer({
    port: 0,
    routes: {
      '* /mcp': async ({ request, body }) => {
        const id = request.headers['mcp-session-id'];
        const session = id === undefined ? await begin() : sessions.get(String(id));
        return session ? (response) => void session.handleRequest(request, response, body) : { status: 404 };
      },
    },
  });
  onTestFinished(() => server.close());
  return { sessions, url: `${server.origin}/mcp` };
}

test('all calls that a person makes of a service share a session', async () => {
  const { sessions, url } = await serveCounter();
  const { box, signIn, tokenOf } = await openTestBox();
  const admin = await signIn('admin');
  const counter = { name: 'Счётчик', slug: 'counter', transport: 'http', config: { url }, scope: { kind: 'box' } };
  const { id } = (await admin('POST /v1/admin/connectors', counter)).body;
  const path = `/v1/admin/connectors/${id}/tools`;
  const [{ id: toolId, contentHash }] = (await admin(`GET ${path}`)).body.tools;
  await admin(`PATCH ${path}/${toolId}`, { approved: true, contentHash });
  const counterOf = async (role: 'admin' | 'member') => {
    const token = await tokenOf(role);
    const client = await connectClient(box.origin, () => token);
    return async () => ((await client.callTool({ name: 'counter-count' })) as AnyJson).content[0].text;
  };
  const [anna, other] = [await counterOf('member'), await counterOf('admin')];
  expect((await Promise.all([anna(), anna()])).toSorted()).toEqual(['1', '2']);
  expect([await other(), await anna()]).toEqual(['1', '3']);

  // The service was started again.
  sessions.clear();
  expect(await Promise.all([anna(), other()])).toEqual(['1', '1']);
  expect(await anna()).toBe('2');
  // What was only asked for its tools has taken its leave.
  expect(sessions.size).toBe(2);
});
