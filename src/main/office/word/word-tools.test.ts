/*
 * Runs the Word toolset against a real document registry and a scripted driver in place of the
 * editor. `openWord` attaches an editor, opens one document and returns helpers that call tools as
 * a model would. The tests then look at two things: the text or JSON of the answer, and whether
 * the document's reading mark has changed, which decides if a further batch needs a new reading.
 */
import { expect, test } from 'vitest';
import { DOCUMENT_PROFILE, HUB_POLICY, RPC_EDITOR_MODAL } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { createDocumentRegistry } from '../hub/document-registry.ts';
import { RpcTimeoutError } from '../hub/json-rpc-peer.ts';
import { WORD_TOOLSET } from './word-tools.ts';

/**
 * Has no `edit.insert_paragraph` and no format capability; the test of what is offered depends on
 * that.
 */
const CAPABILITIES = [
  'read.text',
  'read.own',
  'read.revisions',
  'selection',
  'edit.replace_text',
  'edit.add_comment',
  'export.pdf',
];

type Driver = (method: string, params: Record<string, unknown>) => unknown;

/** The tools with one document open in a Word that answers like this. */
function openWord(driver: Driver) {
  const registry = createDocumentRegistry(HUB_POLICY);
  // Being async, it turns whatever the driver throws into a rejected request, as a failing
  // connection would.
  const channel = { request: async (method: string, params: object) => driver(method, { ...params }) };
  const id = registry.attach(
    { type: 'Word', version: '1', profile: DOCUMENT_PROFILE, capabilities: CAPABILITIES },
    channel,
  );
  // The calls below name this document `doc-1`, so it has to be the first one opened in a new
  // registry.
  registry.open(id, { key: 'k', title: 'Договор', path: null, active: true });
  const call = async (name: string, args: object = {}) => {
    const { content, isError } = await WORD_TOOLSET.answer(name, { documentId: 'doc-1', ...args }, { registry });
    // Refusals are plain text, so `json` is null for them.
    const text = content[0]?.type === 'text' ? content[0].text : '';
    return { isError: isError === true, text, json: text.startsWith('{') ? JSON.parse(text) : null };
  };
  // Takes the current mark on each call; a test that needs an old mark goes through `call`.
  const edit = (...operations: object[]) =>
    call('document_edit', { readMark: registry.readMark('doc-1'), undoLabel: 'срок', operations });
  return { registry, call, edit };
}

const replace = { op: 'replace_text', paragraph: 0, expected: 'а', replacement: 'б' };
const receipt = { status: 'applied', applied: 1, revisions: [], failed: null, settingsRestored: true };
const rolledBack = {
  ...receipt,
  status: 'rolled_back',
  applied: 0,
  failed: { index: 0, code: 'ambiguous_text', message: '' },
};

test('says how to connect Word while it is not', async () => {
  const registry = createDocumentRegistry(HUB_POLICY);
  const answer = (name: string) => WORD_TOOLSET.answer(name, {}, { registry });
  const hint = expect.stringContaining('«Подключиться»');
  // The same hint is a normal answer for the status and an error for a reading.
  expect(await answer('document_status')).toEqual({ content: [{ type: 'text', text: hint }] });
  expect(await answer('document_read')).toMatchObject({ isError: true, content: [{ text: hint }] });
  expect(await answer('document_print')).toMatchObject({
    content: [{ text: 'unknown_tool: document_print is not a document tool.' }],
  });
});

test('cuts a reading to its budget, and no character in two', async () => {
  const read = async (texts: readonly string[], maxChars: number) => {
    const paragraphs = texts.map((text, index) => ({ start: index * 100, text }));
    const { call } = openWord(() => ({ paragraphs, complete: true }));
    return (await call('document_read', { maxChars })).json;
  };
  const text = 'я'.repeat(50);
  expect(await read([text, text], 100)).toMatchObject({
    paragraphs: [{ text }, { text: 'яя' }],
    returnedChars: 52,
    truncated: true,
    note: 'Only the first 52 characters are shown; the rest of the document was not read.',
  });
  // The emoji takes the fourth and fifth unit, so a cut at 4 would halve it; it is dropped and
  // three letters remain.
  expect(await read(['ааа😀б'], 4)).toMatchObject({ paragraphs: [{ text: 'ааа' }], truncated: true });
  // The first paragraph costs 50 + 24 = 74, and 99 - 74 - 24 leaves 1, just enough to go on to the
  // empty paragraph. A budget of 98 would leave 0 and count as truncated.
  expect(await read([text, ''], 99)).toMatchObject({ truncated: false });
});

test('a second batch from one reading is refused while the first still runs', async () => {
  // Holds the driver's answer back: `finish` becomes the resolver once the request arrives, so the
  // first batch stays open while the second is sent with the same mark.
  let finish = (_: unknown) => {};
  const { registry, call, edit } = openWord(() => new Promise((resolve) => (finish = resolve)));
  const readMark = registry.readMark('doc-1');
  const first = edit(replace);
  const second = await call('document_edit', { readMark, undoLabel: 'срок', operations: [replace] });
  expect(second.text).toMatch(/^stale_read: Nothing was changed\./);
  finish(receipt);
  expect((await first).json).toMatchObject({ status: 'applied' });
  expect(registry.readMark('doc-1')).not.toBe(readMark);
});

// The last column says whether the mark survives. It does after a rollback or an open dialog,
// where nothing was changed. It must not after a timeout, a lost connection or a reply that
// doesn't fit the request, since the edit may have been applied.
test.each<[string, () => unknown, RegExp, boolean]>([
  ['a batch that was taken back', () => rolledBack, /"next":"Nothing was changed. Quote more of the paragraph/, true],
  [
    'an open dialog',
    () => {
      throw new RpcError(RPC_EDITOR_MODAL, 'busy', { title: 'Параметры' });
    },
    /^editor_modal: Word is showing the dialog «Параметры»/,
    true,
  ],
  [
    'no answer',
    () => {
      throw new RpcTimeoutError('document.edit');
    },
    /^editor_busy: the editor did not answer in time and may still apply/,
    false,
  ],
  [
    'a lost connection',
    () => {
      throw new Error('connection closed');
    },
    /^editor_failed: .* unknown what changed/,
    false,
  ],
  [
    'a comment that nobody asked for',
    () => ({ ...receipt, comments: [{ index: 0, id: '1' }] }),
    /^editor_failed: .* unknown what changed/,
    false,
  ],
  ['an answer of another shape', () => ({ status: 'applied' }), /^editor_failed: .* unknown what changed/, false],
])('after %s the reading holds only when nothing can have changed', async (_, driver, text, holds) => {
  const { registry, edit } = openWord(driver);
  const before = registry.readMark('doc-1');
  expect(await edit(replace)).toMatchObject({ isError: true, text: expect.stringMatching(text) });
  expect(registry.readMark('doc-1') === before).toBe(holds);
});

test('offers no look that the connected Word cannot give', async () => {
  const { registry, edit } = openWord(() => receipt);
  const tool = WORD_TOOLSET.offered(registry).find(({ name }) => name === 'document_edit');
  // The tool's whole description is searched, so a field or a hint that mentions a missing look
  // fails as well.
  expect(JSON.stringify(tool)).not.toMatch(/format_|bold|lineSpacing/);
  const insert = { op: 'insert_paragraph', paragraph: 0, expected: '', position: 'after', text: 'а' };
  // Sending the operation anyway is refused by name, although its fields are valid.
  expect((await edit(insert)).text).toBe('not_supported: the connected editor cannot insert_paragraph yet.');
});

test('an export alone needs no fresh reading, and tells where the PDF is', async () => {
  const { registry, call } = openWord(() => ({
    ...receipt,
    exported: { path: '/d/Договор.pdf', pendingRevisions: 2 },
  }));
  // The batch below carries the mark `old` and still runs, and the current mark stays as it was,
  // because an export changes no text.
  const before = registry.readMark('doc-1');
  const { json } = await call('document_edit', {
    readMark: 'old',
    undoLabel: 'PDF',
    operations: [{ op: 'export_pdf' }],
  });
  expect(json.next).toMatch(/^Tell the person the PDF is at \/d\/Договор\.pdf\. The document has 2 pending/);
  expect(registry.readMark('doc-1')).toBe(before);
});
