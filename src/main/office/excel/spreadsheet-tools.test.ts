/*
 * Exercises the spreadsheet toolset and goToCell against a real document registry, with only the
 * channel to Excel faked. connect builds a registry with one open workbook and a channel that
 * gives one fixed reply or throws one fixed error, and records what it is asked. The tests then
 * compare both sides: the text that the model or the person gets, and the requests that would have
 * reached Excel. Each call to connect starts anew, so tests share no state.
 */
import { expect, test } from 'vitest';
import { HUB_POLICY } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { createDocumentRegistry } from '../hub/document-registry.ts';
import { RpcTimeoutError } from '../hub/json-rpc-peer.ts';
import { goToCell } from './go-to-cell.ts';
import { SPREADSHEET_TOOLSET } from './spreadsheet-tools.ts';

/**
 * What dropdown needs is left out on purpose: one of the refusals below depends on it.
 */
const EVERYTHING = ['read.cells', 'edit.cells', 'edit.undo', 'edit.sort', 'go_to_cell'];
/**
 * Spelled out, not built with cellLinkPrefix, so that a change of the encoding is noticed. The
 * brackets of "(1)" must appear as %28 and %29, since encodeURIComponent alone leaves them as they
 * are.
 */
const PREFIX = '#excel-cell/%D0%9F%D0%BB%D0%B0%D0%BD%20%281%29.xlsx/%D0%9C%D0%B0%D1%80%D1%82/';

/** The toolset with one open workbook, doc-1, whose driver answers as the test wants: an error is thrown. */
function connect(reply: unknown = {}, capabilities = EVERYTHING) {
  const registry = createDocumentRegistry(HUB_POLICY);
  const asked: object[] = [];
  const channel = {
    async request(method: string, params: object, timeoutMs?: number) {
      // The parameters are laid flat beside method and timeoutMs, so one object shows the whole
      // request. It is recorded before a failure is thrown, and thus failed requests count too.
      asked.push({ method, ...params, timeoutMs });
      if (reply instanceof Error) throw reply;
      return reply;
    },
  };
  const excel = { type: 'Excel', version: '1', profile: 'spreadsheet', capabilities } as const;
  // Each opening attaches a further Excel under the same title. They share the channel, so asked
  // collects the requests to all of them, and key tells them apart.
  const open = (key: string, active: boolean) =>
    registry.open(registry.attach(excel, channel), { key, title: 'План (1).xlsx', path: null, active });
  open('a', true);
  const call = async (tool: string, args: object = {}) => {
    // args comes after the default id, so a case can name another workbook, as the one with doc-9
    // does.
    const result = await SPREADSHEET_TOOLSET.answer(tool, { documentId: 'doc-1', ...args }, { registry });
    const [first] = result.content;
    const text = first?.type === 'text' ? first.text : '';
    // Parsed only on demand, because refusals are plain text and JSON.parse would throw on them.
    return { text, isError: result.isError ?? false, json: () => JSON.parse(text) };
  };
  return { registry, asked, call, open };
}

const batch = (...operations: object[]) => ({ undoLabel: 'ставка', operations });
/**
 * Already in the form that Excel should receive; the edit test compares the sent operations with
 * it.
 */
const WRITE = { op: 'write', sheet: 'Март', at: 'B2', rows: [[5]] };
const SORT = { op: 'sort', sheet: 'Март', range: 'A1:C9', keys: [{ column: 'B' }] };

test('the tools and operations are those that a connected Excel can do', () => {
  // Offers depend on the declared capabilities alone; no call is made here.
  const offered = (capabilities: string[]) => SPREADSHEET_TOOLSET.offered(connect({}, capabilities).registry);
  // Without capabilities only the status tool remains, the one whose needs is null.
  expect(offered([]).map(({ name }) => name)).toEqual(['spreadsheet_status']);
  const edit = offered(['edit.cells', 'edit.sort']).find(({ name }) => name === 'spreadsheet_edit');
  expect(edit?.inputSchema).toMatchObject({
    properties: {
      operations: { items: { properties: { op: { enum: ['write', 'clear', 'format', 'add_sheet', 'sort'] } } } },
    },
  });
  // The values of a filter are texts, those of a pivot table fields.
  const both = offered(['edit.cells', 'edit.filter', 'edit.pivot']).find(({ name }) => name === 'spreadsheet_edit');
  // filter and pivot both have a field called values, of different types. The merged schema must
  // allow either form, or one of the operations couldn't be expressed.
  const values = { anyOf: [{ items: { type: 'string' } }, { items: { type: 'object' } }] };
  expect(both?.inputSchema).toMatchObject({ properties: { operations: { items: { properties: { values } } } } });
});

test.each([
  ['spreadsheet_read', { documentId: 'doc-9', sheet: 'Март' }, 'document_not_found: No open workbook doc-9.'],
  ['spreadsheet_read', {}, 'invalid_arguments: sheet is required.'],
  ['spreadsheet_read', { sheet: 'Март', maxChars: 0.5 }, 'invalid_arguments: maxChars must be from 1 to 60000.'],
  ['spreadsheet_edit', { undoLabel: 'ставка' }, 'invalid_arguments: operations: '],
  [
    'spreadsheet_edit',
    batch({ op: 'format', sheet: 'Март', range: 'B2', rule: 'formula' }),
    'operations[0] (format): rule belongs to conditional_format;',
  ],
  [
    'spreadsheet_edit',
    batch({ ...WRITE, rows: Array.from({ length: 201 }, () => Array(100).fill(1)) }),
    'invalid_arguments: one batch writes at most 20000 cells; split it. Nothing was changed.',
  ],
  [
    'spreadsheet_edit',
    batch({ op: 'dropdown', sheet: 'Март', range: 'B2', items: ['да'], source: 'A1:A3' }),
    'name exactly one of items, source',
  ],
  [
    'spreadsheet_edit',
    batch({ op: 'dropdown', sheet: 'Март', range: 'B2', items: ['да'] }),
    'not_supported: the connected Excel cannot do dropdown yet. Nothing was changed.',
  ],
])('%s %o is refused before Excel hears of it', async (tool, args, refusal) => {
  // The workbook is open and able to edit, so each refusal comes from the case's own arguments.
  // The large batch has 201 rows of 100 cells, 20100 in all, just over the limit of 20000.
  const { call, asked } = connect();
  const { text, isError } = await call(tool, args);
  expect(text).toContain(refusal);
  // The empty list matters as much as the text: "Nothing was changed" holds because no request
  // went out.
  expect({ isError, asked }).toEqual({ isError: true, asked: [] });
});

test('a reading is cut to its budget, keeps at least one cell, and says where it goes on', async () => {
  // Each value is 20 characters long, so a budget of 12 is too small even for one cell.
  const cells = ['A1', 'B1', 'C1'].map((a) => ({ a, v: 'x'.repeat(20) }));
  const { call, asked } = connect({ sheet: 'Март', used: 'A1:C1', area: 'A1:C1', cells, complete: true, next: null });
  const read = async (maxChars: number) => (await call('spreadsheet_read', { sheet: 'Март', maxChars })).json();
  // The fake Excel says complete and returns three cells; the hub's own cut must turn that into an
  // incomplete answer that goes on at B1.
  expect(await read(12.9)).toMatchObject({ cells: [{ a: 'A1' }], complete: false, next: 'B1', linkPrefix: PREFIX });
  expect(await read(1000)).toMatchObject({ cells, complete: true, next: null });
  // The fraction is gone before the request is made, so Excel gets the same budget that the hub
  // cuts by.
  expect(asked[0]).toMatchObject({ method: 'spreadsheet.read', key: 'a', sheet: 'Март', maxChars: 12 });
});

test('an edit says what the model does next, and where the person finds what has changed', async () => {
  const waits = { status: 'needs_confirmation', applied: 0, failed: null, overwrites: 1 };
  const first = connect(waits);
  const asked = await first.call('spreadsheet_edit', batch(WRITE));
  // Waiting for the person's consent is a regular answer, not a failure.
  expect(asked.isError).toBe(false);
  expect(asked.json()).toMatchObject({ ...waits, next: expect.stringContaining('spreadsheet_edit_confirmed') });

  const done = { status: 'applied', applied: 2, failed: null, changed: [{ sheet: 'Март', range: 'B2' }] };
  const second = connect(done);
  // color is a field that other operations know, so on a write it refuses the batch; name is known
  // to none and is merely ignored.
  const answer = await second.call('spreadsheet_edit_confirmed', batch({ ...WRITE, color: 1, name: 'x' }, SORT));
  expect(answer.text).toContain('color is not a field of write');
  // Without color the same batch passes: name is reported under its index and taken out of what is
  // sent.
  const applied = await second.call('spreadsheet_edit_confirmed', batch({ ...WRITE, name: 'x' }, SORT));
  expect(applied.json()).toMatchObject({ links: [`${PREFIX}B2`], ignoredFields: ['operations[0].name'] });
  // One request for two calls shows that the refused one stayed in the hub. The timeout is the
  // default for edits, as the context sets none.
  expect(second.asked).toEqual([
    expect.objectContaining({ method: 'document.edit', confirmed: true, operations: [WRITE, SORT], timeoutMs: 60_000 }),
  ]);

  // Nothing changed in the workbook, yet the model must not take the batch for done, hence the
  // error flag.
  const failed = { status: 'rolled_back', applied: 0, failed: { index: 0, code: 'no_such_sheet', message: '' } };
  expect((await connect(failed).call('spreadsheet_edit', batch(WRITE))).isError).toBe(true);
  // A status outside the receipt's schema counts as an unreadable receipt, even though Excel did
  // reply.
  expect((await connect({ status: 'done' }).call('spreadsheet_edit', batch(WRITE))).text).toContain(
    'editor_failed: Excel answered in a shape the hub does not understand, so it is unknown what changed.',
  );
  expect((await connect(new RpcTimeoutError('edit')).call('spreadsheet_edit', batch(WRITE))).text).toContain(
    'editor_busy: Excel did not answer in time and may still apply the batch.',
  );
});

test.each([
  [new RpcError(-32_010, '', { title: 'cell_editing' }), 'editor_modal: the person is typing in a cell'],
  [new RpcError(-32_010, '', { title: 'Печать' }), 'editor_modal: Excel is showing the dialog «Печать»'],
  [new RpcError(-32_602, ''), 'document_not_found: doc-1 was closed.'],
  [new RpcError(-32_600, 'no sheet Май'), 'invalid_arguments: no sheet Май'],
  [
    new Error('connection closed: closed_by_peer'),
    'editor_failed: Excel gave no receipt (connection closed: closed_by_peer), so it is unknown what changed.',
  ],
  [new RpcTimeoutError('undo'), 'editor_busy: Excel did not answer in time and may still take the batch back.'],
])('when Excel fails with %o the model hears what it can do', async (failure, refusal) => {
  // Undo is used because it changes the workbook: a lost connection or a timeout must leave the
  // outcome open, while the coded errors name a cause.
  expect((await connect(failure).call('spreadsheet_undo')).text).toContain(refusal);
});

test('a reading that fails leaves nothing in doubt', async () => {
  const read = async (failure: Error) => (await connect(failure).call('spreadsheet_read', { sheet: 'Март' })).text;
  // Compared as a whole, so that no remark about unknown changes can slip into the answer to a
  // reading.
  expect(await read(new Error('connection closed'))).toBe('editor_failed: Excel could not do it: connection closed');
  expect(await read(new RpcTimeoutError('read'))).toContain('It may be recalculating or showing a dialog');
});

test("a cell link leads to the active one of equally named workbooks, and says in Russian why it doesn't", async () => {
  const link = { book: 'План (1).xlsx', sheet: 'Март', range: 'B2' };
  // The null reply suffices, as goToCell doesn't look at what Excel returns, only at whether the
  // request fails.
  const { registry, open, asked } = connect(null);
  // A second workbook with the same title, opened later and as active; the request must carry its
  // key and not that of the first.
  open('b', true);
  expect(await goToCell(registry, link)).toEqual({ ok: true, value: null });
  expect(asked).toEqual([
    expect.objectContaining({ method: 'spreadsheet.go_to', key: 'b', sheet: 'Март', range: 'B2' }),
  ]);
  // Connects anew for each reason, so only one workbook is open and the failure is the one under
  // test.
  const reasonOf = async (reply: unknown, book = link.book) => {
    const result = await goToCell(connect(reply).registry, { ...link, book });
    return result.ok ? '' : result.reason;
  };
  expect(await reasonOf(null, 'Другая.xlsx')).toBe(
    'Книга «Другая.xlsx» сейчас не открыта в Excel или Excel не подключён.',
  );
  expect(await reasonOf(new RpcError(-32_600, ''))).toContain('Не получилось показать B2 на листе «Март»');
  expect(await reasonOf(new RpcError(-32_010, ''))).toContain('Excel занят');
});
