/*
 * Drives the tools of createLibraryTools as the engine would and checks what the model is told,
 * what the server is asked and when a file is linked or a read recorded. openLibrary puts a
 * practice server behind them, for tests that need real uploads and links; withOneFile has fixed
 * answers for one file that is already in the chat. Both go through toolsOver, whose spies and
 * clock the tests inspect. Most calls run through `agreed`, which plays both steps, while a bare
 * `call` tests one step alone.
 */
import { expect, test, vi } from 'vitest';
import { uploaded } from '../../../../stand-ins/box/files/test-upload.ts';
import { openTestBox } from '../../../../stand-ins/box/open-test-box.ts';
import type { LibraryFile } from '../../../contract/files.ts';
import { refusal, success } from '../../../shared/result.ts';
import { type BoxFiles, boxFiles } from '../../server/library/box-files.ts';
import { type BoxLibrary, boxLibrary, type DocumentImage } from '../../server/library/box-library.ts';
import { leapingClock } from '../../time/test-clock.ts';
import { createLibraryTools } from './library-handler.ts';
import type { LibraryCall } from './library-tool.ts';

const CHAT = 'chat-1';

interface Around {
  readonly files: Pick<BoxFiles, 'get' | 'list'>;
  readonly library: BoxLibrary;
  readonly canMark?: boolean | undefined;
}

function toolsOver({ files, library, canMark = true }: Around) {
  const linked = vi.fn<(chat: string) => void>();
  // With canMark false it plays a disk that couldn't take the note.
  const read = vi.fn<(chat: string) => boolean>(() => canMark);
  const clock = leapingClock();
  const isTemporary = (chat: string) => chat === 'temporary';
  const tools = createLibraryTools({ files, library, isTemporary, markRead: read, onLinked: linked, clock });
  const { signal } = new AbortController();
  // `more` is spread last, so a test can put in another sessionID as well as a step.
  const call = (tool: string, args: LibraryCall['args'], more: Partial<LibraryCall> = {}) =>
    tools({ sessionID: CHAT, tool, args, signal, ...more });
  /** As the engine's plugin calls a tool when the person agrees. */
  const agreed = async (tool: string, args: LibraryCall['args']) => {
    const found = await call(tool, args, { step: 'find' });
    // The person counts as asked only if 'find' handed out a file; an error in the first step ends
    // the call, as no second one would follow.
    return 'error' in found ? found : call(tool, args, { step: 'take', asked: found.file !== undefined });
  };
  return { call, agreed, linked, read, clock };
}

type Answers = Partial<BoxLibrary> & Pick<Around, 'canMark'>;

/** A practice server, which answers as it does unless the test says otherwise. */
async function openLibrary({ canMark, ...answers }: Answers = {}) {
  // canMark is taken out of the answers first, since the rest is laid over the library's methods.
  const { box, signIn, tokenOf } = await openTestBox();
  const ask = await signIn('member');
  const token = await tokenOf('member');
  const access = { address: { origin: box.origin }, getToken: () => token };
  const tools = toolsOver({ files: boxFiles(access), library: { ...boxLibrary(access), ...answers }, canMark });
  return { ...tools, upload: (name: string, content: string) => uploaded(ask, name, content) };
}

const FILE_ID = `fil_${'0'.repeat(32)}`;

/** A server that has one file, which is in the chat. */
function withOneFile(answers: Partial<BoxLibrary>, name = 'План.txt') {
  // The file counts as linked unless the answers say otherwise, so `agreed` gets no file to ask
  // about. NOWHERE stands further down, which works because it is read only when a test runs.
  const library = { ...boxLibrary(NOWHERE), linkState: async () => 'linked' as const, ...answers };
  const value = { fileId: FILE_ID, name, sizeBytes: 1, origin: 'library', createdAtMs: 0 } as const;
  const get = async () => success({ ...value, trashedAtMs: null, expiresAtMs: null });
  return toolsOver({ files: { ...boxFiles(NOWHERE), get }, library });
}

/**
 * For the methods that a test doesn't replace: they are real ones, but with no practice server
 * behind them.
 */
const NOWHERE = { address: { origin: 'http://127.0.0.1:9' }, getToken: () => null };

test('files are found by name, by single words where no name holds all of them, and the newest are listed first', async () => {
  const { upload, call } = await openLibrary();
  const search = async (query?: unknown) => {
    const answer = await call('files_search', { query });
    if ('error' in answer) return answer.error;
    // A list comes as one line of JSON with a note on the next. An answer without a second line is
    // a plain sentence and is returned whole.
    const [list = '', note] = answer.output.split('\n');
    return note ? JSON.parse(list).files.map(({ name }: LibraryFile) => name) : answer.output;
  };
  expect(await search()).toBe("The person's library is empty.");
  const fileId = await upload('План ремонта.txt', 'Ремонт');
  await upload('Смета.txt', '100');
  await upload('Отчёт.txt', 'Итоги');
  // A query of spaces counts as none and lists everything, the last upload first.
  expect(await search('  ')).toEqual(['Отчёт.txt', 'Смета.txt', 'План ремонта.txt']);
  expect(await search(' ремонт ')).toEqual(['План ремонта.txt']);
  // No name holds the whole phrase, so its words are tried singly, without quotes and comma.
  // «смета» and «ремонта» each match a file, and «квартиры», which matches none, does no harm.
  expect(await search('«смета, ремонта» квартиры')).toEqual(['Смета.txt', 'План ремонта.txt']);
  // Word forms aren't brought together: the name has «ремонта», not «ремонту», and «по» is in no
  // name either.
  expect(await search('по ремонту')).toMatch("No file in the person's library matches «по ремонту».");
  expect(await search('а'.repeat(201))).toBe('query must be text of at most 200 characters.');

  const added = new Date().toISOString().slice(0, 10);
  // Six Cyrillic letters of two bytes each in UTF-8 make the 12 bytes of «Ремонт».
  const plan = { kind: 'file', fileId, name: 'План ремонта.txt', sizeBytes: 12, added };
  expect(await call('files_search', { query: 'план' })).toEqual({
    output: `${JSON.stringify({ files: [plan] })}\nTo read a file into this chat, call files_attach with its fileId.`,
  });
  // With the three files from above this makes 21, one more than an answer shows.
  await Promise.all(Array.from({ length: 18 }, (_, made) => upload(`Ещё ${made}.txt`, 'Текст')));
  expect(await call('files_search', {})).toMatchObject({
    output: expect.stringMatching(/fileId\. Showing 20 of 21; narrow the query to see others\.$/),
  });
});

test('a file comes into the chat once the person has agreed, and nobody is asked about it again', async () => {
  const { upload, call, agreed, linked, read } = await openLibrary();
  const fileId = await upload('План.txt', 'Ремонт в мае');
  const file = { fileId, name: 'План.txt' };
  expect(await call('files_attach', { fileId }, { step: 'find' })).toEqual({ output: '', file });
  // The first step only names the file; had it linked it, the person would be asked too late.
  expect(linked).not.toHaveBeenCalled();
  expect(await agreed('files_attach', { fileId })).toEqual({
    output: `The file «План.txt» (${fileId}) from the person's library is now attached to this chat. Its contents:\nРемонт в мае`,
    metadata: { libraryFile: file },
  });
  // One call each, although 'find' has run twice by now: only 'take' links and records.
  expect([linked.mock.calls, read.mock.calls]).toEqual([[[CHAT]], [[CHAT]]]);
  const again = await call('files_attach', { fileId }, { step: 'find' });
  // toEqual would fail on a `file` in the answer, so this also proves that there is nothing to ask
  // about.
  expect(again).toEqual({ output: expect.stringContaining('is already attached to this chat') });
});

test('nothing is read from the library before it is on the disk that the chat has read', async () => {
  // Neither spy has an answer to give, as neither may be reached.
  const convert = vi.fn<BoxLibrary['convert']>();
  const image = vi.fn<BoxLibrary['image']>();
  const { upload, agreed } = await openLibrary({ canMark: false, convert, image });
  const fileId = await upload('План.txt', 'Ремонт');
  const refused = { error: expect.stringContaining('could not record that this chat read a file') };
  // The three calls cover the ways to a text: a whole file, a part of one document and a search
  // through the chat.
  expect(await agreed('files_attach', { fileId })).toEqual(refused);
  expect(await agreed('files_read', { fileId })).toEqual(refused);
  expect(await agreed('files_find', { query: 'май' })).toEqual(refused);
  expect([convert, image].map(({ mock }) => mock.calls)).toEqual([[], []]);
});

// A cut text is withheld for a .txt but shown with a note for an .xlsx, so the last two rows
// differ in the name and not in what the server said.
test.each([
  ['a.txt', refusal('preparing'), { output: expect.stringContaining('the server is still preparing it') }],
  ['a.txt', refusal('not_found'), { error: expect.stringContaining('There is no such file') }],
  [
    'a.txt',
    refusal('password_protected'),
    { error: expect.stringContaining('could not read it (password_protected)') },
  ],
  [
    'a.txt',
    success({ markdown: 'Начало', truncated: true }),
    { error: expect.stringContaining('none of it is shown') },
  ],
  [
    'a.xlsx',
    success({ markdown: 'Начало', truncated: true }),
    { output: expect.stringMatching(/Начало\nThe text was cut/) },
  ],
])('of an attached %s with %o the model hears what is the matter', async (name, converted, expected) => {
  const { call, clock } = withOneFile({ link: async () => 'linked', convert: async () => converted }, name);
  expect(await call('files_attach', { fileId: FILE_ID }, { step: 'take' })).toMatchObject(expected);
  // Only 'preparing' is asked about again, until the clock has moved on by 200 000. Everything
  // else settles at the first answer, with the clock still at 0.
  expect(clock.now()).toBe('reason' in converted && converted.reason === 'preparing' ? 200_000 : 0);
});

test('a document is read in parts: the person is asked about it once, and never for what they took away since', async () => {
  const image = vi.fn<BoxLibrary['image']>(async () => ({ state: 'ready', text: 's1 Ремонт' }));
  const { upload, call, agreed, linked } = await openLibrary({ image });
  const fileId = await upload('План.txt', 'Ремонт');
  // The file isn't linked and nobody was asked, as when it leaves the chat between the two steps.
  // The call must then fail without linking.
  const unasked = await call('files_read', { fileId }, { step: 'take', asked: false });
  expect(unasked).toEqual({ error: expect.stringContaining('no longer attached to this chat') });
  expect(linked).not.toHaveBeenCalled();

  // Holds for the next question alone; later ones get the 'ready' answer again.
  image.mockResolvedValueOnce({ state: 'bad_address', message: 'There is no s9.' });
  expect(await agreed('files_read', { fileId, address: 's9' })).toEqual({ error: 'There is no s9.' });
  // The link outlives the failed read. That is why the next 'find' has no file to ask about and
  // the read after it carries no metadata.
  expect(linked.mock.calls).toEqual([[CHAT]]);
  expect(await call('files_read', { fileId }, { step: 'find' })).toEqual({ output: '' });
  expect(await agreed('files_read', { fileId })).toEqual({ output: 's1 Ремонт' });

  const other = await upload('Смета.txt', '100');
  // This file is linked by the same call that reads it, so it is reported along with the text.
  const metadata = { libraryFile: { fileId: other, name: 'Смета.txt' } };
  expect(await agreed('files_outline', { fileId: other })).toEqual({ output: 's1 Ремонт', metadata });
});

const FIND_REFUSED = /^query must be non-empty text/;
const REFUSED = /^address, under and after must be text/;

// An object is what the server must be asked with, all values as strings; a pattern is the refusal
// that the model gets instead. Arguments foreign to a tool are dropped unchecked, such as offset
// 'x' for files_outline or budget -1 for files_summary.
test.each<[string, object, object | RegExp]>([
  ['files_outline', { budget: 5, after: 's2', under: '', offset: 'x' }, { after: 's2', budget: '5' }],
  ['files_outline', { under: 3 }, REFUSED],
  ['files_read', { budget: 0 }, REFUSED],
  ['files_read', { budget: 2.5 }, REFUSED],
  ['files_summary', { address: 's1', budget: -1 }, { address: 's1' }],
  ['files_tables', { offset: 0 }, { offset: '0' }],
  ['files_find', { query: ' май ', exact: false, under: 's1' }, { query: ' май ', exact: 'false', under: 's1' }],
  ['files_find', { query: 'а'.repeat(257) }, FIND_REFUSED],
  ['files_find', { query: ' ' }, FIND_REFUSED],
  ['files_find', { query: 'май', snapshot: 'ABC' }, FIND_REFUSED],
])('%s with %o asks the server only for what makes sense', async (tool, args, expected) => {
  const image = vi.fn<BoxLibrary['image']>(async () => ({ state: 'ready', text: '' }));
  const answer = await withOneFile({ image }).agreed(tool, { fileId: FILE_ID, ...args });
  // The third argument of `image` is the parameters, after the kind and the target.
  if (expected instanceof RegExp) expect(answer).toEqual({ error: expect.stringMatching(expected) });
  else expect(image.mock.calls[0]?.[2]).toEqual(expected);
});

test('without a file the whole chat is searched', async () => {
  const image = vi.fn<BoxLibrary['image']>(async () => ({ state: 'ready', text: 'Нашлось' }));
  const { agreed } = withOneFile({ image });
  // An empty fileId counts as none and an empty `under` is left out, so only the query remains,
  // and the chat's own id is the target.
  expect(await agreed('files_find', { fileId: '', query: 'май', under: '' })).toEqual({ output: 'Нашлось' });
  expect(image.mock.calls[0]?.slice(0, 3)).toEqual(['find_in_chat', CHAT, { query: 'май' }]);
  // A section belongs to one document, so `under` without a file is refused rather than ignored.
  expect(await agreed('files_find', { query: 'май', under: 's3' })).toEqual({
    error: expect.stringMatching(FIND_REFUSED),
  });
});

test.each<[DocumentImage, object]>([
  [{ state: 'preparing' }, { output: expect.stringContaining('still being prepared') }],
  [{ state: 'failed', reason: 'damaged' }, { error: expect.stringContaining('(damaged)') }],
  [{ state: 'unavailable' }, { error: expect.stringContaining('is not available right now') }],
])('a document that is %o is told as such', async (image, expected) => {
  const { agreed } = withOneFile({ image: async () => image });
  // No fileId is given, so these states come by way of the search through the chat; 'preparing' is
  // first waited out on the test clock.
  expect(await agreed('files_find', { query: 'май' })).toEqual(expected);
});

test('what makes no sense is refused, and so is everything in a temporary chat', async () => {
  const { call } = await openLibrary();
  // FILE_ID is well formed but was never uploaded, so it gets past the check of its form and fails
  // at the server. The name 'constructor' exists on every plain object, so it would be found if
  // the tools were kept in one.
  const cases: readonly (readonly [tool: string, fileId: string, chat: string, error: string])[] = [
    ['files_read', 'план.txt', CHAT, 'fileId must be a fileId'],
    ['files_attach', FILE_ID, CHAT, 'There is no such file'],
    ['files_read', FILE_ID, CHAT, 'There is no such file'],
    ['files_search', FILE_ID, 'temporary', 'This is a temporary chat'],
    ['constructor', FILE_ID, CHAT, 'does not know this library tool'],
  ];
  for (const [tool, fileId, sessionID, error] of cases) {
    const answer = await call(tool, { fileId }, { sessionID, step: 'find' });
    expect(answer).toEqual({ error: expect.stringContaining(error) });
  }
});
