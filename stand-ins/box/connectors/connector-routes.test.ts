/*
 * Drives the connector routes as an administrator and as a member, from creating a connector to
 * what the member then sees in the list. Each test opens a box of its own, while the steps within
 * a test build on one another, so their order matters. The two definitions at the top are spread
 * and overridden to make the variants, and approveAll takes a connector past the point where its
 * tools are still hidden from people.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Ask, openTestBox } from '../open-test-box.ts';

/**
 * The query destination is what makes the member's view carry a linkParam: the name 'token' under
 * destination comes back as linkParam 'token'.
 */
const KEY_FIELD = { id: 'token', label: 'Ключ', secret: true, destination: { kind: 'query', name: 'token' } };
/**
 * No authMode is given here, and the first test expects the answer to say 'shared'.
 */
const DIRECTORY = {
  name: 'Справочник',
  slug: 'directory',
  transport: 'http',
  config: { url: 'https://directory.example/mcp' },
  secret: 'demo-key',
  scope: { kind: 'box' },
};
/**
 * Built on DIRECTORY, so whatever must not be inherited has to be overridden: the shared secret is
 * set to undefined because each person brings a key.
 */
const CRM = {
  ...DIRECTORY,
  name: 'Сделки',
  slug: 'crm',
  config: { url: 'https://crm.example/mcp' },
  authMode: 'per_user',
  secret: undefined,
  personalAccess: { fields: [KEY_FIELD] },
};

/**
 * Reads the tools first because an approval has to name the contentHash it was given for. The
 * calls run one after another, and their answers aren't checked here, so a refusal shows only in
 * what a test expects afterwards.
 */
async function approveAll(admin: Ask, id: string) {
  const { tools } = (await admin(`GET /v1/admin/connectors/${id}/tools`)).body;
  for (const { id: toolId, contentHash } of tools) {
    await admin(`PATCH /v1/admin/connectors/${id}/tools/${toolId}`, { approved: true, contentHash });
  }
}

test('a shared connector serves everybody once its tools are approved', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  const made = await admin('POST /v1/admin/connectors', DIRECTORY);
  expect(made).toMatchObject({
    status: 201,
    body: { secret: { present: true, hint: null }, probe: { status: 'ok' }, authMode: 'shared' },
  });
  // The probe was fine, yet the member sees an empty list and a count of 0: tools start out
  // unapproved, and workingTools leaves those out.
  const { id } = made.body;
  expect((await anna('GET /v1/connectors')).body).toMatchObject({
    connectors: [{ id, slug: 'directory', tools: [] }],
    callChainTimeoutMs: expect.any(Number),
    searchableTools: 0,
  });

  const toolsPath = `/v1/admin/connectors/${id}/tools`;
  const [tool] = (await admin(`GET ${toolsPath}`)).body.tools;
  expect(tool).toMatchObject({ approved: false, decidedAt: null, group: 'read', groupConfirmed: false });
  // An approval for an outdated hash must not go through, or an administrator would approve a
  // description that they never saw. The 409 leaves the tool as it was for approveAll.
  const stale = await admin(`PATCH ${toolsPath}/${tool.id}`, { approved: true, contentHash: 'older' });
  expect(stale).toMatchObject({ status: 409, body: { error: 'tool_changed' } });
  await approveAll(admin, id);
  const { body } = await anna('GET /v1/connectors');
  expect(body).toMatchObject({ searchableTools: 2, connectors: [{ tools: [{ name: tool.name }, {}] }] });

  const decide = (choice: object) => anna(`PUT /v1/connectors/${id}/tool-decisions`, choice);
  // A choice for a group is written out as one decision for each working tool in it, here two for
  // 'read'.
  expect((await decide({ group: 'read', decision: 'ask' })).body.decisions).toHaveLength(2);
  // Replaces the 'ask' just stored for this tool, as the table holds one decision for each person,
  // connector and tool.
  await decide({ tool: tool.name, decision: 'block' });
  expect((await anna('GET /v1/connectors/tool-decisions')).body.decisions).toContainEqual({
    connectorId: id,
    tool: tool.name,
    decision: 'block',
  });

  // The service is gone from the new address, and so are its tools from the old one.
  const moved = await admin(`PATCH /v1/admin/connectors/${id}`, { config: { url: 'https://elsewhere.example/' } });
  expect(moved.body.probe).toMatchObject({ status: 'failed', error: 'unreachable' });
  // Newly offered tools arrive unapproved and those no longer offered get a missing time. The list
  // of working tools drops both kinds, which is why it is empty although a service may well answer
  // here.
  await admin(`PATCH /v1/admin/connectors/${id}`, { config: { url: 'https://calendar.example/mcp' } });
  expect((await anna('GET /v1/connectors')).body.connectors[0].tools).toEqual([]);
  // Even the right hash doesn't help once the service has stopped offering the tool: the row still
  // exists, but it can't be approved.
  expect(
    (await admin(`PATCH ${toolsPath}/${tool.id}`, { approved: true, contentHash: tool.contentHash })).body,
  ).toEqual({
    error: 'tool_missing',
  });
});

test('people connect with keys of their own, and again when what they entered no longer fits', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  const { id, probe } = (await admin('POST /v1/admin/connectors', CRM)).body;
  // Nobody has entered a key yet, so there is nothing to probe the service with.
  expect(probe.status).toBe('pending');
  const path = `/v1/connectors/${id}/connection`;
  const view = async () => (await anna('GET /v1/connectors')).body.connectors[0];
  expect(await view()).toMatchObject({
    connection: { status: 'not_connected', valuesSet: false },
    personalAccess: { fields: [{ id: 'token', linkParam: 'token' }] },
  });

  const submit = (values: unknown) => anna(`PUT ${path}`, { values });
  // Three ways to fail: a key that the service turns down, a line break inside a value, and a
  // field id that the connector doesn't have. None of them may count as a connection.
  const refusals: [unknown, string][] = [
    [{ token: 'wrong' }, 'key_rejected'],
    [{ token: 'a\nb' }, 'invalid_values'],
    [{ older: 'demo-key' }, 'connector_changed'],
  ];
  for (const [values, error] of refusals) expect((await submit(values)).body).toEqual({ error });
  // POST starts a sign-in in the browser, which a connector with personal fields doesn't have.
  expect((await anna(`POST ${path}`)).body).toEqual({ error: 'static_access' });
  // A key that can do less is accepted with a warning, and the next submission takes its place
  // without a DELETE in between.
  expect((await submit({ token: 'demo-read-only' })).body).toEqual({ warning: 'limited_access' });
  expect((await submit({ token: 'demo-key' })).body).toEqual({ warning: null });
  expect((await view()).connection).toMatchObject({ status: 'active', valuesSet: true });
  await approveAll(admin, id);
  expect((await view()).tools).toHaveLength(3);

  const impact = async (change: object) =>
    (await admin(`POST /v1/admin/connectors/${id}/impact`, change)).body.affected;
  // Only the label differs, so a stored key still fits and nobody is affected. Moving the same
  // field from the query to a bearer destination affects the one person connected.
  const fields = [{ ...KEY_FIELD, label: 'Новая подпись' }];
  expect(await impact({ personalAccess: { fields } })).toBe(0);
  const personalAccess = { fields: [{ ...KEY_FIELD, destination: { kind: 'bearer' } }] };
  expect(await impact({ personalAccess })).toBe(1);
  // Sends the change whose impact was just asked for: the count of 1 now shows as Anna's
  // 'needs_update'.
  await admin(`PATCH /v1/admin/connectors/${id}`, { personalAccess });
  expect((await view()).connection.status).toBe('needs_update');
  expect((await anna(`DELETE ${path}`)).status).toBe(204);
  expect((await view()).connection.status).toBe('not_connected');
});

test('signing in at the service happens in the browser, once', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  // Removes the personal fields from CRM, since they rule out a sign-in in the browser. Whatever
  // is in `more` is spread last and wins.
  const make = async (more: object) =>
    (await admin('POST /v1/admin/connectors', { ...CRM, personalAccess: undefined, ...more })).body.id;
  const connect = (id: string) => anna(`POST /v1/connectors/${id}/connection`);
  const crm = await make({});
  expect((await connect(crm)).body).toEqual({ error: 'oauth_not_configured' });
  await admin(`PATCH /v1/admin/connectors/${crm}`, { oauth: { clientId: 'orvanta' } });
  expect((await connect(crm)).status).toBe(200);
  expect((await connect(await make({ ...DIRECTORY, authMode: 'shared' }))).body).toEqual({ error: 'not_per_user' });
  expect((await connect(await make({ slug: 'x', config: { url: 'https://x.example' } }))).body).toEqual({
    error: 'oauth_metadata_unavailable',
  });

  // A further request beside the one made above: each has a secret of its own, so several may be
  // open at once.
  const { authorizeUrl } = (await connect(crm)).body;
  expect(await (await fetch(authorizeUrl)).text()).toContain('Доступ к сервису «Сделки»');
  const answer = (word: string, page = authorizeUrl) =>
    fetch(page, { method: 'POST', body: new URLSearchParams({ answer: word }) });
  // Relies on the CRM connector being first in the list, though this test creates others too.
  const view = async () => (await anna('GET /v1/connectors')).body.connectors[0].connection.status;
  expect(await (await answer('deny', (await connect(crm)).body.authorizeUrl)).text()).toContain('Доступ не разрешён');
  expect(await view()).toBe('not_connected');
  expect((await answer('allow')).status).toBe(200);
  // The first answer deleted the request, so the same address finds nothing the second time.
  expect((await answer('allow')).status).toBe(400);
  const { connectors } = (await anna('GET /v1/connectors')).body;
  expect(connectors[0]).toMatchObject({ id: crm, connection: { status: 'active', valuesSet: false } });

  // A request opened before the address changed must not connect anybody afterwards, and the
  // connection already made no longer counts as active.
  const elsewhere = (await connect(crm)).body.authorizeUrl;
  await admin(`PATCH /v1/admin/connectors/${crm}`, { config: { url: 'https://calendar.example/mcp' } });
  expect((await answer('allow', elsewhere)).status).toBe(400);
  expect(await view()).toBe('expired');

  const late = (await connect(crm)).body.authorizeUrl;
  // The client goes first because personal fields conflict with a configured sign-in. Once the
  // fields are there, askedBy no longer accepts the open request.
  await admin(`PATCH /v1/admin/connectors/${crm}`, { oauth: { clientId: null } });
  const { personalAccess } = CRM;
  expect((await admin(`PATCH /v1/admin/connectors/${crm}`, { personalAccess })).status).toBe(200);
  expect((await answer('allow', late)).status).toBe(400);
});

test('a connector that can’t work is refused, and its secrets stay secret', async () => {
  const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
  const { signIn } = await openTestBox({ data });
  const admin = await signIn('admin');
  const secret = 'a-long-enough-secret';
  const { id } = (await admin('POST /v1/admin/connectors', { ...DIRECTORY, secret })).body;
  const [record] = (await admin('GET /v1/admin/connectors')).body.connectors;
  // The hint is the end of the secret, 'cret' out of 20 characters. The eight-character key in the
  // first test gets no hint at all.
  expect(record).toMatchObject({ id, secret: { present: true, hint: 'cret' }, probe: { error: 'unauthorized' } });
  // The prefix also catches the files that SQLite may keep beside the database, such as a
  // write-ahead log, where a value could turn up as well.
  const files = readdirSync(data).filter((name) => name.startsWith('box.db'));
  expect(files.some((name) => readFileSync(join(data, name)).includes(secret))).toBe(false);

  const path = { ...KEY_FIELD, destination: { kind: 'path', name: 'key' } };
  // Each entry spoils one thing in a definition that would otherwise do. The slug 'a' keeps
  // 'slug_taken' from hiding the error that is meant, and 'crm' stays free only because every
  // creation with it is refused.
  const refusals: [object, string][] = [
    [DIRECTORY, 'slug_taken'],
    [{ ...DIRECTORY, slug: 'a', transport: 'stdio' }, 'transport_not_supported'],
    [{ ...DIRECTORY, slug: 'a', config: { ...DIRECTORY.config, headerNames: ['A', 'B'] } }, 'header_names_ambiguous'],
    [{ ...CRM, authMode: 'shared' }, 'personal_access_needs_per_user'],
    [{ ...CRM, oauth: { clientId: 'a' } }, 'personal_access_conflicts_with_oauth'],
    [{ ...CRM, personalAccess: { fields: [path] } }, 'personal_access_invalid'],
    [{ ...CRM, scope: { kind: 'personal' } }, 'personal_shelf_not_supported'],
    [{ ...CRM, scope: { kind: 'group', groupId: 'gone' } }, 'unknown_group'],
  ];
  for (const [body, error] of refusals) {
    expect((await admin('POST /v1/admin/connectors', body)).body).toMatchObject({ error });
  }
  // Tries out values for a connector that hasn't been created, hence no name, slug or scope.
  const trial = { transport: 'http', config: CRM.config, personalAccess: CRM.personalAccess };
  const check = async (values: object) =>
    (await admin('POST /v1/admin/connectors/personal-check', { ...trial, values })).body;
  expect(await check({ token: 'demo-key' })).toEqual({ result: 'ok', tools: 3 });
  expect(await check({})).toEqual({ error: 'invalid_values' });
});
