/*
 * The tests drive the box through its HTTP routes as an administrator and check what an outside
 * service's behaviour turns into: the verdict on a key, a probe's error code, who sees a
 * connector, and whether a late write or an approval still counts. Each test opens its own box
 * through `openOffice`, then makes connectors there. Where a service has to misbehave, a fault is
 * set on `box.toolService` before the request that should meet it, and it stays until `mend`.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startLocalServer } from '../../local-server.ts';
import type { Fault } from '../fault-switch.ts';
import { type AnyJson, openTestBox } from '../open-test-box.ts';

const PROJECTS = {
  name: 'Проекты',
  slug: 'projects',
  transport: 'http',
  config: { url: 'https://projects.example/bearer/mcp' },
  secret: 'demo-key',
  scope: { kind: 'box' },
};
const field = (destination: object, id = 'key') => ({ id, label: 'Ключ', secret: true, hint: '', destination });

/**
 * `make` lays `more` over `PROJECTS` one level deep, so a `config` given there replaces the whole
 * one, address included.
 */
async function openOffice() {
  const { box, signIn } = await openTestBox();
  const admin = await signIn('admin');
  const make = async (more: object = {}) => (await admin('POST /v1/admin/connectors', { ...PROJECTS, ...more })).body;
  return { box, admin, make };
}

test.each<[string, ...object[]]>([
  ['header', { kind: 'header', name: 'Api-Key' }],
  ['bearer', { kind: 'bearer' }],
  ['query', { kind: 'query', name: 'token' }],
  ['path/{secret}', { kind: 'path', name: 'secret' }],
  ['basic', { kind: 'basic', part: 'password' }, { kind: 'basic', part: 'user' }],
])('a key reaches the service by %s, and the check tells what the service says to it', async (way, ...places) => {
  const { admin } = await openOffice();
  // The ids are `key0`, `key1` and so on; `values` has to use the same ones, as a value is looked
  // up by its field's id.
  const fields = places.map((place, index) => field(place, `key${index}`));
  const check = async (key: string) => {
    // The first place gets the key and a second one gets 'anna'. For basic the password comes
    // first: the header is written as ":demo-key" and then again as "anna:demo-key", so the order
    // of the fields doesn't matter.
    const body = {
      transport: 'http',
      config: { url: `https://projects.example/${way}/mcp` },
      personalAccess: { fields },
      values: Object.fromEntries(fields.map(({ id }, index) => [id, index === 0 ? key : 'anna'])),
    };
    return (await admin('POST /v1/admin/connectors/personal-check', body)).body;
  };
  expect(await check('demo-key')).toEqual({ result: 'ok', tools: 12 });
  expect(await check('demo-read-only')).toEqual({ result: 'limited_access', tools: null });
  // Cyrillic can't stand in a header as it is, `&`, `/`, `?` and `#` would split an address, and
  // `$&` means something to `replaceAll` when the replacement is a string. A plain rejection shows
  // that such a key still makes a proper request in every place.
  expect(await check('ключ $& /?#')).toEqual({ result: 'key_rejected', tools: null });
});

test('a probe tells what is wrong with a service', async () => {
  const { box, admin, make } = await openOffice();
  const { id } = await make();
  const probe = async () => (await admin(`POST /v1/admin/connectors/${id}/probe`)).body.probe;
  // Each fault stands beside the code that `failureCode` makes of it. A page of HTML with status
  // 200 is no HTTP error, so it ends as 'protocol_error', while a broken connection is a
  // `TypeError` with a cause and becomes 'unreachable'.
  const troubles: [Fault, string][] = [
    [{ status: 401 }, 'unauthorized'],
    [{ status: 403 }, 'forbidden'],
    [{ status: 503 }, 'http_503'],
    [{ status: 307, headers: { location: 'https://elsewhere.example/mcp' } }, 'upstream_redirect_offsite'],
    [{ status: 200, headers: { 'content-type': 'text/html' } }, 'protocol_error'],
    [{ status: 200, body: 'x'.repeat(17_000_000) }, 'response_too_large'],
    ['malformed', 'protocol_error'],
    ['break', 'unreachable'],
  ];
  for (const [fault, error] of troubles) {
    box.toolService.faults.fail('* /*', fault);
    expect(await probe()).toMatchObject({ status: 'failed', error });
    // Mended in every round, so the next fault meets a working service, and so does the successful
    // probe after the loop.
    box.toolService.mend();
  }
  expect(await probe()).toMatchObject({ status: 'ok', error: null });
  // Creating a connector probes it at once, so the silence must begin before `make`. The limit of
  // 100 ms spares the test the usual 30 seconds.
  box.toolService.faults.fail('* /*', 'silence');
  const slow = await make({ slug: 'slow', config: { ...PROJECTS.config, timeoutMs: 100 } });
  expect(slow.probe).toMatchObject({ status: 'failed', error: 'timeout' });
});

test('a service that only speaks the older transport is told as such', async () => {
  const { make } = await openOffice();
  const server = await startLocalServer({
    port: 0,
    routes: {
      'GET /sse': () => (response) => {
        // The stream is left open, as a real one would be: the check reads only the first piece,
        // finds `event: endpoint` and cancels.
        response.writeHead(200, { 'content-type': 'text/event-stream' });
        response.write('event: endpoint\ndata: /messages\n\n');
      },
      'POST /sse': () => ({ status: 405 }),
    },
  });
  onTestFinished(() => server.close());
  const probeOf = async (more: object) => (await make({ config: { url: `${server.origin}/sse` }, ...more })).probe;
  const failure = { status: 'failed', error: 'transport_not_supported' };
  expect(await probeOf({})).toMatchObject(failure);
  // This one is refused for its declared transport before anything is sent; the one above only
  // after its POST got 405 and a GET brought the greeting.
  expect(await probeOf({ slug: 'declared', transport: 'sse' })).toMatchObject(failure);
});

test('a shared connector is in nobody’s list until its service has answered', async () => {
  const { box, admin, make } = await openOffice();
  const names = async () => (await admin('GET /v1/connectors')).body.connectors.map(({ name }: AnyJson) => name);
  box.toolService.faults.fail('* /*', { status: 503 });
  const { id } = await make();
  const path = `/v1/admin/connectors/${id}`;
  expect(await names()).toEqual([]);
  box.toolService.mend();
  await admin(`POST ${path}/probe`);
  expect(await names()).toEqual(['Проекты']);

  // Away for a while, it has worked before; at another address it hasn't.
  box.toolService.faults.fail('* /*', { status: 503 });
  expect((await admin(`POST ${path}/probe`)).body.probe.status).toBe('failed');
  expect(await names()).toEqual(['Проекты']);
  await admin(`PATCH ${path}`, { config: { url: 'https://projects.example/header/mcp' } });
  expect(await names()).toEqual([]);
});

test('a connector that is moved while its service is asked stays as it then is', async () => {
  const { box, admin, make } = await openOffice();
  const { id } = await make();
  const { id: groupId } = (await admin('POST /v1/admin/groups', { name: 'Право' })).body;
  const path = `/v1/admin/connectors/${id}`;
  box.toolService.faults.fail('* /*', { delayMs: 200 });
  // Neither is awaited here: both must still hang at the delayed service when the scope changes.
  const late = [admin(`POST ${path}/probe`), admin(`PATCH ${path}`, { name: 'Поздно' })];
  // A status of null marks a request without an answer yet. Without this wait the move could come
  // first, and nothing would conflict.
  await vi.waitFor(() => expect(box.requests().filter(({ status }) => status === null)).toHaveLength(2));
  const scope = { kind: 'group', groupId };
  expect((await admin(`PUT ${path}/scope`, { scope })).status).toBe(200);
  // What was read before asking no longer equals the record, since its scope differs, so neither
  // the probe nor the new name is written.
  for (const answer of late) expect(await answer).toMatchObject({ status: 409, body: { error: 'conflict' } });
  expect((await admin('GET /v1/admin/connectors')).body.connectors).toMatchObject([{ name: PROJECTS.name, scope }]);
});

test('an approval holds for what the service says of a tool', async () => {
  const { box, admin, make } = await openOffice();
  const { id } = await make();
  const path = `/v1/admin/connectors/${id}/tools`;
  const tool = async () => (await admin(`GET ${path}`)).body.tools.find(({ name }: AnyJson) => name === 'create_task');
  // The approval carries the hash of what the administrator has seen, not just the tool's id.
  const approve = ({ id: toolId, contentHash }: AnyJson) =>
    admin(`PATCH ${path}/${toolId}`, { approved: true, contentHash });
  const before = await tool();
  expect((await approve(before)).body).toMatchObject({ approved: true });

  const mend = box.toolService.changeTool('create_task', 'Создаёт задачу и сообщает о ней заказчику');
  // No probe was requested since the change, yet the old hash is already refused.
  expect(await approve(before)).toMatchObject({ status: 409, body: { error: 'tool_changed' } });
  const after = await tool();
  // The tool keeps its id but loses its approval, because that was given to another description.
  expect(after).toMatchObject({ id: before.id, approved: false, description: expect.stringContaining('заказчику') });
  expect((await approve(after)).status).toBe(200);

  mend();
  // With null in place of a description the tool is gone, which is told apart from a changed one.
  box.toolService.changeTool('create_task', null);
  expect((await approve(after)).body).toEqual({ error: 'tool_missing' });
});
