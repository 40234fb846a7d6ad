/*
 * Runs the dashboard client against two kinds of server. A test box keeps what it is given, so
 * saving, reading back and signing out can be followed from end to end. A small HTTP server gives
 * prepared answers, to show which outcome the client makes of a status and a body. That server
 * also records its requests in `seen`, so a test can check what was sent, or that nothing was.
 */
import { expect, test, vi } from 'vitest';
import type { Result } from '../../../shared/result.ts';
import { startTestBox } from '../test-box.ts';
import { serve, type TestAnswer } from '../test-server.ts';
import { announcingSaves, boxArtifacts } from './box-artifacts.ts';

/**
 * Has to pass the client's own id check, or requests would be turned down before they reach the
 * server.
 */
const ID = '6f1c9a52-3a0e-4c55-9b1e-0d6a3c1f7e21';
const target = { artifactId: ID, version: 3 };
const draft = { spec: { title: 'Продажи' } };
const version = { id: 'v3', n: 3, parent: 2, label: null, threadId: null, createdAtMs: 1, spec: { blocks: [] } };
const artifact = {
  id: ID,
  kind: 'dashboard',
  title: 'Продажи',
  headVersion: 3,
  sourceThreadId: null,
  createdAtMs: 1,
  updatedAtMs: 1,
};
const view = { artifact, version };
const page = {
  lineage: 'rows',
  dataset: { id: 'ds', version: 1, title: 'Продажи' },
  columns: [{ name: 'Город', type: 'string' }],
  rows: [['Казань']],
  total: 1,
  offset: 0,
  limit: 50,
  point: { records: 1, measures: [] },
};

/**
 * The answer may be fixed or worked out from the request. A function may also return a promise,
 * which lets a test hold an answer back until other requests have arrived.
 */
async function answering(answer: TestAnswer | ((line: string, body: string) => TestAnswer | Promise<TestAnswer>)) {
  const { address, seen } = await serve(({ line, body }) =>
    typeof answer === 'function' ? answer(line, body) : answer,
  );
  return { dashboards: boxArtifacts({ address, getToken: () => 'token' }), seen };
}

/**
 * Stops the test with the reason of a failed read, instead of letting it fail later on a missing
 * property.
 */
function given<Value>(result: Result<Value>): Value {
  if (!result.ok) throw new Error(result.reason);
  return result.value;
}

/**
 * Builds the body that the client recognises as a refusal: `refused(422, 'invalid_spec', ['a'])`
 * carries `{ error: 'invalid_spec', errors: [{ message: 'a' }] }`.
 */
const refused = (status: number, error: string, messages: readonly string[] = []) => ({
  status,
  body: { error, errors: messages.map((message) => ({ message })) },
});

test('a dashboard is saved, announced and read again', async () => {
  const access = await (await startTestBox()).signIn();
  const dashboards = boxArtifacts(access);
  const onSaved = vi.fn();
  const server = announcingSaves(dashboards, onSaved);
  const created = await server.create({ ...draft, threadId: 'ses_1', turnId: 'msg_1' });
  if (created.kind !== 'saved') throw new Error(created.kind);
  const { id } = created.view.artifact;
  const next = await server.addVersion(id, { spec: { title: 'Продажи 2' }, turnId: 'msg_2' });
  expect(next).toMatchObject({ kind: 'saved', view: { artifact: { headVersion: 2 } } });
  expect(await server.create({ spec: { version: 2, slices: 7 } })).toMatchObject({
    kind: 'refused',
    code: 'invalid_spec',
    errors: expect.arrayContaining([expect.stringContaining('slices')]),
  });
  // The first version and the second one count. The refused draft after them doesn't.
  expect(onSaved).toHaveBeenCalledTimes(2);

  expect(await dashboards.head(id)).toMatchObject({ ok: true, value: { version: { spec: { title: 'Продажи 2' } } } });
  expect(await dashboards.version(id, 1)).toMatchObject({ ok: true, value: { spec: draft.spec, threadId: 'ses_1' } });
  // 3 is a well-formed version number, so this request does go out and the server itself says that
  // there is no such version.
  expect(await dashboards.version(id, 3)).toEqual({ ok: false, reason: 'not_found' });
  expect(await dashboards.versions(id)).toMatchObject({ ok: true, value: { length: 2 } });
  expect(await dashboards.list(1)).toMatchObject({ ok: true, value: [{ id }] });

  // Without a session a write says so, while a read folds it into `unreachable`.
  access.signOut();
  expect(await server.create(draft)).toEqual({ kind: 'signed_out' });
  expect(await dashboards.head(id)).toEqual({ ok: false, reason: 'unreachable' });
});

test('a dashboard shows its numbers, the records behind them and where they come from', async () => {
  const dashboards = boxArtifacts(await (await startTestBox({ examples: true })).signIn());
  const [example] = given(await dashboards.list());
  const head = given(await dashboards.head(example!.id));
  expect(head.version.spec).toMatchObject({ sliceResults: { slices: { by_region: { rows: { length: 3 } } } } });
  const request = { artifactId: example!.id, version: 2, block: 'regions', points: [{ region: 'Урал' }] };
  // Of 36 records, a page from offset 30 has only 6 left to show, though its limit is 10. `total`
  // still counts them all.
  const records = given(await dashboards.records({ ...request, offset: 30, limit: 10 }));
  expect(records).toMatchObject({ total: 36, rows: { length: 6 } });
  expect(given(await dashboards.recipe(request, 'regions')).steps[0]).toMatchObject({ kind: 'file' });
  const workbook = await dashboards.recordsXlsx(request);
  // A workbook is a ZIP archive, and those begin with the letters PK.
  expect(workbook.ok && Buffer.from(workbook.bytes).toString('latin1', 0, 2)).toBe('PK');
});

// Both kinds of write must read an answer alike. A 201 without a readable view is `unclear`,
// because the status says that the draft was stored. A 503 is a server failure even with a known
// code in its body, and a 403 without such a code is one too. The redirect can become `unclear`
// only as an `unreachable` answer whose request may have been carried out.
test.each<[TestAnswer, object]>([
  [
    { status: 201, body: view },
    { kind: 'saved', view },
  ],
  [{ status: 201, body: { artifact } }, { kind: 'unclear' }],
  // Success has one status: anything else may come from a proxy.
  [{ status: 200, body: view }, { kind: 'server_failed' }],
  [refused(422, 'invalid_spec', ['a', 'b']), { kind: 'refused', code: 'invalid_spec', errors: ['a', 'b'] }],
  [{ status: 403, body: '<html>' }, { kind: 'server_failed' }],
  [refused(503, 'busy'), { kind: 'server_failed' }],
  [{ status: 401, body: null }, { kind: 'signed_out' }],
  [{ status: 302, headers: { location: '/login' } }, { kind: 'unclear' }],
])('a draft answered with %j', async (answer, written) => {
  const { dashboards } = await answering(answer);
  expect(await dashboards.create(draft)).toEqual(written);
  expect(await dashboards.addVersion(ID, draft)).toEqual(written);
});

test('only where no connection came about is it certain that nothing was saved', async () => {
  // The answer starts with a 201 and one character of its body, then stays open, so the client is
  // still waiting when the server goes away.
  const { address, seen, close } = await serve(() => ({ status: 201, body: '{', hangs: true }));
  const onSaved = vi.fn();
  const server = announcingSaves(boxArtifacts({ address, getToken: () => 'token' }), onSaved);
  const cutOff = server.create(draft);
  // Closing before the request has arrived would test the other case, in which no connection came
  // about.
  await vi.waitUntil(() => seen.length === 1);
  close();
  expect(await cutOff).toEqual({ kind: 'unclear' });
  // An `unclear` write is announced, since a version may exist. The next one meets a closed
  // server, so the count stays at 1.
  expect(onSaved).toHaveBeenCalledTimes(1);
  expect(await server.create(draft)).toEqual({ kind: 'unreachable' });
  expect(onSaved).toHaveBeenCalledTimes(1);
});

test('only a dashboard that exists can be missing', async () => {
  // The same 404 means two things: for a new dashboard the route is unknown, for a new version the
  // dashboard is.
  const { dashboards } = await answering(refused(404, 'not_found'));
  expect(await dashboards.create(draft)).toEqual({ kind: 'unreachable' });
  expect(await dashboards.addVersion(ID, draft)).toEqual({ kind: 'refused', code: 'not_found', errors: [] });
});

// Only a 404 that also carries the code `not_found` means a missing dashboard. A 404 page in HTML
// may come from something other than the dashboard routes. The last body fits none of the four
// reads below, so one answer serves them all.
test.each<[TestAnswer, string]>([
  [refused(404, 'not_found'), 'not_found'],
  [{ status: 404, body: '<html>' }, 'unreachable'],
  [refused(400, 'invalid_request'), 'unreachable'],
  [{ status: 401 }, 'unreachable'],
  [{ body: { version: { ...version, n: 'three' } } }, 'unreachable'],
])('a dashboard asked for and answered with %j', async (answer, reason) => {
  const { dashboards } = await answering(answer);
  const failure = { ok: false, reason };
  expect(await dashboards.head(ID)).toEqual(failure);
  expect(await dashboards.version(ID, 3)).toEqual(failure);
  expect(await dashboards.versions(ID)).toEqual(failure);
  expect(await dashboards.list()).toEqual(failure);
});

// `undefined` is dropped when the body is turned into JSON, so the first row stands for an answer
// without the field and the second for an explicit null. Neither may leave a `sliceResults` key in
// the spec.
test.each([
  [undefined, { blocks: [] }],
  [null, { blocks: [] }],
  [{ s1: 7 }, { blocks: [], sliceResults: { s1: 7 } }],
])('slice results %j come within the dashboard', async (sliceResults, spec) => {
  const stored = { ...version, sliceResults };
  // Only the request for version 3 ends in `/3`; the request for the head gets the same version
  // wrapped with its artifact.
  const { dashboards } = await answering((line) => ({
    body: line.endsWith('/3') ? stored : { artifact, version: stored },
  }));
  const shown = { ...version, spec };
  // The strict comparison also fails on a key that is present but undefined, which `toEqual` would
  // let pass.
  expect(await dashboards.version(ID, 3)).toStrictEqual({ ok: true, value: shown });
  expect(await dashboards.head(ID)).toStrictEqual({ ok: true, value: { artifact, version: shown } });
});

// For a recipe the code decides between `unavailable` and the rest: two codes mean that there is
// no recipe to show, while `busy` is no more than an answer that can't be used.
test.each<[TestAnswer, string]>([
  [refused(409, 'records_unavailable'), 'unavailable'],
  [refused(400, 'invalid_request'), 'unavailable'],
  [refused(409, 'busy'), 'unreachable'],
  [refused(404, 'not_found'), 'not_found'],
])('a recipe answered with %j', async (answer, reason) => {
  const { dashboards, seen } = await answering(answer);
  expect(await dashboards.recipe(target, 'b&1')).toEqual({ ok: false, reason });
  // An `&` left as it is would end the block's name and start another parameter.
  expect(seen[0]?.line).toBe(`GET /v1/artifacts/${ID}/versions/3/recipe?block=b%261`);
});

// `rows_not_allowed` has no reason of its own and becomes `refused`. In the last two rows the
// status outweighs a code that would otherwise be understood. Of several messages only the first
// is handed on.
test.each<[TestAnswer, object]>([
  [refused(404, 'not_found'), { reason: 'not_found' }],
  [refused(409, 'records_unavailable'), { reason: 'unavailable' }],
  [refused(422, 'no_records_behind_point'), { reason: 'none_behind_point' }],
  [refused(429, 'busy'), { reason: 'busy' }],
  [refused(422, 'too_many_records', ['Больше 100 000', 'b']), { reason: 'too_many', message: 'Больше 100 000' }],
  [refused(403, 'forbidden_by_admin'), { reason: 'forbidden' }],
  [refused(403, 'rows_not_allowed'), { reason: 'refused' }],
  [{ status: 403, body: '<html>' }, { reason: 'unreachable' }],
  [refused(500, 'busy'), { reason: 'unreachable' }],
  [refused(401, 'forbidden_by_admin'), { reason: 'unreachable' }],
])('records answered with %j', async (answer, failure) => {
  const { dashboards } = await answering(answer);
  expect(await dashboards.records({ ...target, block: 'b1' })).toStrictEqual({ ok: false, ...failure });
  expect(await dashboards.recordsXlsx({ ...target, block: 'b1' })).toStrictEqual({ ok: false, ...failure });
});

test('a newer page of the same list withdraws the older one, and no other', async () => {
  const asked: object[] = [];
  const { dashboards } = await answering(async (_, body) => {
    // The offset is taken out because it differs between the requests; what remains must be the
    // same for all five.
    const { offset, ...rest } = JSON.parse(body);
    asked.push(rest);
    // Pages from offset 0 wait until the fifth request is in, so the older page is certain to be
    // unanswered when the newer one is asked for. The newer one, from offset 50, is answered at
    // once.
    if (offset === 0) await vi.waitUntil(() => asked.length === 5);
    return { body: { ...page, offset } };
  });
  const records = (offset: number, list?: string) =>
    dashboards.records({ ...target, block: 'b1', offset, ...(list && { list }) });
  const older = records(0, 'panel');
  // Two of these name no list. Neither may withdraw the other, although they ask for the same
  // records.
  const others = [records(0, 'popover'), records(0), records(0)];
  // A request aborted before it arrived would never be counted, and the held answers would wait
  // for a fifth that doesn't come.
  await vi.waitUntil(() => asked.length === 4);
  const newer = records(50, 'panel');
  expect(await older).toEqual({ ok: false, reason: 'unreachable' });
  expect(await newer).toEqual({ ok: true, value: { ...page, offset: 50 } });
  expect(await Promise.all(others)).toEqual(others.map(() => ({ ok: true, value: page })));
  // The list's name is for the client alone and must not be sent. Fields left undefined vanish
  // from the JSON.
  expect(asked).toEqual(asked.map(() => ({ block: 'b1' })));
});

test('the workbook is asked for without its page and its title', async () => {
  const { dashboards, seen } = await answering({ body: 'PK' });
  // `order: null` has to arrive as null, unlike a field that was left out.
  const request = { ...target, block: 'b1', points: [{ Город: 'Казань' }], where: [], order: null, title: 'Записи' };
  // The client passes the bytes on without checking that they form a workbook, so two letters will
  // do.
  expect(await dashboards.recordsXlsx(request)).toEqual({ ok: true, bytes: new Uint8Array(Buffer.from('PK')) });
  expect(JSON.parse(seen[0]!.body)).toEqual({ block: 'b1', points: [{ Город: 'Казань' }], where: [], order: null });
});

test('what the server could not have named is not asked for', async () => {
  // The server would answer all of these, so each `not_found` below comes from the client's own
  // check.
  const { dashboards, seen } = await answering({ body: view });
  const missing = { ok: false, reason: 'not_found' };
  // In a path, `..` would climb to another route and the last id would name a different one.
  // `undefined` is what a missing id turns into inside a template string.
  for (const artifactId of ['', '..', 'undefined', `${ID}/versions`]) {
    expect(await dashboards.head(artifactId)).toEqual(missing);
    expect(await dashboards.versions(artifactId)).toEqual(missing);
    expect(await dashboards.records({ artifactId, version: 1, block: 'b1' })).toEqual(missing);
    expect(await dashboards.recordsXlsx({ artifactId, version: 1, block: 'b1' })).toEqual(missing);
    expect(await dashboards.addVersion(artifactId, draft)).toEqual({ kind: 'refused', code: 'not_found', errors: [] });
  }
  for (const number of [0, 1.5, Number.NaN]) {
    expect(await dashboards.version(ID, number)).toEqual(missing);
    expect(await dashboards.recipe({ artifactId: ID, version: number }, 'b1')).toEqual(missing);
  }
  expect(seen).toEqual([]);
});
