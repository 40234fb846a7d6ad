/*
 * Checks the presentation toolset against a document registry and a scripted driver, so that what
 * is offered, refused, sent and answered can be seen without PowerPoint. `connect` attaches the
 * driver, opens doc-1 and returns `call`, which puts a tool call through the toolset, and `asked`,
 * which holds the requests that got as far as the driver. A test steers the driver through its
 * `answer` function and then compares the text, the image and the error flag that the model would
 * get.
 */
import { expect, test } from 'vitest';
import { HUB_POLICY } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { createDocumentRegistry } from '../hub/document-registry.ts';
import { PRESENTATION_TOOLSET } from './presentation-tools.ts';

type Answer = (method: string, params: object) => unknown;

/** The toolset with one open presentation, doc-1, whose driver answers as the test wants. */
function connect(
  answer: Answer = () => ({}),
  capabilities = ['presentation.read', 'presentation.image', 'presentation.edit'],
) {
  const registry = createDocumentRegistry(HUB_POLICY);
  // Method, parameters and timeout lie flat in one object, so a test can compare a whole request
  // at once. The entry is made before `answer` runs, so a request whose answer throws is recorded
  // as well.
  const asked: object[] = [];
  const driver = registry.attach(
    { type: 'PowerPoint', version: '1', profile: 'presentation', capabilities },
    {
      async request(method, params, timeoutMs) {
        asked.push({ method, ...params, timeoutMs });
        return answer(method, params);
      },
    },
  );
  registry.open(driver, { key: 'a', title: 'Итоги.pptx', path: null, active: true });
  const call = async (tool: string, args: object = {}) => {
    // `args` is spread last, so a test can replace doc-1 with a documentId of its own, such as
    // doc-9 or the number 5.
    const result = await PRESENTATION_TOOLSET.answer(tool, { documentId: 'doc-1', ...args }, { registry });
    const [first, second] = result.content;
    return { text: first?.type === 'text' ? first.text : '', image: second, isError: result.isError ?? false };
  };
  return { registry, asked, call };
}

const edit = (operations: unknown, undoLabel: unknown = 'итоги') => ({ undoLabel, operations });
const DELETE = { op: 'delete_slide', slideId: 256 };

test('only what a connected PowerPoint can do is offered', () => {
  const names = (capabilities: string[]) =>
    PRESENTATION_TOOLSET.offered(connect(undefined, capabilities).registry).map(({ name }) => name);
  // `presentation_status` needs no capability, so a connected PowerPoint is enough for it; with no
  // driver attached, as in the last check, even that one is gone.
  expect(names([])).toEqual(['presentation_status']);
  expect(names(['presentation.read'])).toEqual(['presentation_status', 'presentation_read', 'presentation_template']);
  expect(PRESENTATION_TOOLSET.offered(createDocumentRegistry(HUB_POLICY))).toEqual([]);
});

// The refusal is matched as a part of the text, so a row may leave off its end. 60001 is one past
// the limit of 60000, and fromSlide 0 is one below the first position.
test.each([
  ['presentation_read', { documentId: 'doc-9' }, 'document_not_found: No open presentation doc-9.'],
  ['presentation_read', { documentId: 5 }, 'invalid_arguments: documentId is required.'],
  ['presentation_read', { fromSlide: 0 }, 'invalid_arguments: fromSlide is a position from 1.'],
  ['presentation_read', { maxChars: 60_001 }, 'invalid_arguments: maxChars is an integer from 1 to 60000.'],
  ['presentation_slide_image', {}, 'invalid_arguments: slideId is required.'],
  [
    'presentation_slide_image',
    { slideId: 256, maxSide: 2000 },
    'invalid_arguments: maxSide is an integer from 256 to 1600.',
  ],
  ['presentation_edit', edit([DELETE], ''), 'invalid_arguments: undoLabel is required. Nothing was changed.'],
  ['presentation_edit', edit([]), 'invalid_arguments: operations is a list of 1 to 30. Nothing was changed.'],
  ['presentation_edit', edit([DELETE, { op: 'save' }]), 'forbidden_by_product: save stays with the person'],
  [
    'presentation_edit',
    edit([{ op: 'add_picture' }]),
    'invalid_arguments: Pictures go through presentation_add_picture.',
  ],
  [
    'presentation_edit',
    edit([{ ...DELETE, shapeId: 4 }]),
    'invalid_arguments: operations[0] (delete_slide): shapeId belongs to delete_shape;',
  ],
  [
    'presentation_edit',
    edit([{ op: 'place_shape', slideId: 256, shapeId: 4 }]),
    'invalid_arguments: operations[0] (place_shape): name at least one of left, top, width, height.',
  ],
  ['presentation_draw', {}, 'unknown_tool: presentation_draw is not a presentation tool.'],
])('%s %o is refused before PowerPoint hears of it', async (tool, args, refusal) => {
  const { call, asked } = connect();
  const { text, isError } = await call(tool, args);
  expect(text).toContain(refusal);
  expect({ isError, asked }).toEqual({ isError: true, asked: [] });
});

test('a batch reaches PowerPoint as checked, and one that stopped is told as a failure with its receipt', async () => {
  const receipt = { status: 'stopped', applied: [], failed: { index: 0, code: 'not_found' }, oneUndoConfirmed: true };
  const { call, asked } = connect(() => receipt);
  // `position` is no field of delete_slide and there is no hint that leads from it to another
  // operation, so it is dropped and reported, whereas `shapeId` in the table above gets the batch
  // refused.
  const { text, isError } = await call('presentation_edit', edit([{ ...DELETE, position: 3 }]));
  expect(asked).toEqual([
    { method: 'presentation.edit', key: 'a', undoLabel: 'итоги', operations: [DELETE], timeoutMs: 60_000 },
  ]);
  expect(isError).toBe(true);
  expect(JSON.parse(text)).toEqual({ ...receipt, ignoredFields: ['operations[0].position'] });
});

test('whatever PowerPoint answers, the model hears what it can do about it', async () => {
  // The driver reads this variable at each request: an Error is thrown, anything else is returned.
  // Assigning it between calls changes what the next call meets.
  let failure: unknown = new RpcError(-32_010, 'busy', { title: 'Сохранить как' });
  const { call } = connect(() => {
    if (failure instanceof Error) throw failure;
    return failure;
  });
  expect((await call('presentation_read')).text).toContain(
    'editor_modal: PowerPoint is showing the dialog «Сохранить как»',
  );
  failure = new RpcError(-32_602, 'closed');
  expect((await call('presentation_template')).text).toContain('document_not_found: doc-1 was closed.');
  failure = new Error('connection closed: closed_by_peer');
  expect((await call('presentation_edit', edit([DELETE]))).text).toContain(
    'so it is unknown what changed. Read the slides before editing on.',
  );
  // A string is no receipt, so the outcome of the edit counts as unknown; for an image, which
  // changes nothing, the same reply is merely unreadable.
  failure = 'done';
  expect((await call('presentation_edit', edit([DELETE]))).text).toContain('it is unknown what changed');
  expect((await call('presentation_slide_image', { slideId: 256 })).text).toContain(
    'in a shape the hub does not understand',
  );
  // The selection is passed on as it came, with no check of its shape.
  expect(JSON.parse((await call('presentation_status')).text)).toMatchObject({
    activeDocumentId: 'doc-1',
    selection: 'done',
  });
  failure = { mimeType: 'image/png', width: 1280, height: 720, data: 'AAAA' };
  expect(await call('presentation_slide_image', { slideId: 256 })).toMatchObject({
    text: expect.stringContaining('Slide 256, 1280×720 pixels.'),
    image: { type: 'image', mimeType: 'image/png', data: 'AAAA' },
  });
});
