/*
 * Checks both directions of boxLibrary against a local HTTP server. The table feeds one canned
 * answer per row through a library call and compares what the caller gets, with an emphasis on
 * answers that look alike but mean different things. The last test ignores the results and looks
 * at the requests the server received.
 */
import { expect, test } from 'vitest';
import { fileThreadLinkPath } from '../../../contract/files.ts';
import { serve, type TestAnswer } from '../test-server.ts';
import { type BoxLibrary, boxLibrary } from './box-library.ts';

const FILE_ID = `fil_${'a'.repeat(32)}`;
/**
 * Shared by the calls that need a signal; nothing aborts it, so no row covers cancelling.
 */
const { signal } = new AbortController();

/**
 * The error field is what makes this 404 mean that the file is gone. The same status with a page
 * as its body has to come out as unreachable.
 */
const MISSING = { status: 404, body: { error: 'not_found' } };
/** As a proxy answers while the server is away. */
const PAGE = { status: 404, body: '<h1>Not found</h1>' };
const CONVERSION = { markdown: '# План', truncated: false, sourceChars: 6, tokensEstimate: 3 };
const STORED = { fileId: FILE_ID, versionId: `fv_${'b'.repeat(32)}`, name: 'План.txt', sizeBytes: 4 };

/**
 * The slash in the thread id makes it a test of path encoding as well: left raw, it would split
 * into two path segments.
 */
const link = (library: BoxLibrary) => library.link(FILE_ID, 'ses/1');
const linkState = (library: BoxLibrary) => library.linkState(FILE_ID, 'ses/1');
const convert = (library: BoxLibrary) => library.convert(FILE_ID, signal);
const outline = (library: BoxLibrary) => library.image('outline', FILE_ID, {}, signal);
/**
 * Differs from outline in kind alone. A body with state building is a valid answer here but
 * unreachable for an outline, because the two are read with different schemas.
 */
const summary = (library: BoxLibrary) => library.image('summary', FILE_ID, {}, signal);
const store = (library: BoxLibrary) => library.store(Buffer.from('План'), 'План.txt');

// A row holds its title, the call, what the server answers and the expected result. Several rows
// differ in one detail, such as the two 503 answers near the end: with the converter_unavailable
// body it is unavailable, without a body unreachable.
test.each<[string, (library: BoxLibrary) => Promise<unknown>, TestAnswer, unknown]>([
  ['a link', link, { status: 204 }, 'linked'],
  ['a link to a file that is gone', link, MISSING, 'not_found'],
  ['a link that a proxy answers', link, PAGE, 'unreachable'],
  ['a link state', linkState, { body: { linked: false } }, 'not_linked'],
  ['a link state without a word', linkState, { body: {} }, 'unreachable'],
  ['a conversion', convert, { body: CONVERSION }, { ok: true, value: CONVERSION }],
  [
    'a conversion that makes no sense',
    convert,
    { body: { markdown: 'План' } },
    { ok: false, reason: 'convert_failed' },
  ],
  [
    'a file that is being prepared',
    convert,
    { status: 503, body: { error: 'converter_unavailable', preparing: true } },
    { ok: false, reason: 'preparing' },
  ],
  [
    'a locked file',
    convert,
    { status: 422, body: { error: 'password_protected' } },
    { ok: false, reason: 'password_protected' },
  ],
  ['an outline', outline, { body: { state: 'ready', text: 's1 План' } }, { state: 'ready', text: 's1 План' }],
  ['an outline of a file that is gone', outline, MISSING, { state: 'not_found' }],
  ['an outline that a proxy answers', outline, PAGE, { state: 'unreachable' }],
  ['an outline where a summary is built', outline, { body: { state: 'building' } }, { state: 'unreachable' }],
  ['a summary that is built', summary, { body: { state: 'building' } }, { state: 'building' }],
  ['arguments that are refused', outline, { status: 400 }, { state: 'invalid_args' }],
  [
    'an address that is not there',
    outline,
    { status: 422, body: { error: 'bad_address', message: 'No s9.' } },
    { state: 'bad_address', message: 'No s9.' },
  ],
  ['no converter', outline, { status: 503, body: { error: 'converter_unavailable' } }, { state: 'unavailable' }],
  ['no server', outline, { status: 503 }, { state: 'unreachable' }],
  ['a stored file', store, { status: 201, body: STORED }, { ok: true, value: FILE_ID }],
  ['a file that is too large', store, { status: 413 }, { ok: false, reason: 'too_large' }],
  ['a file without room', store, { status: 507 }, { ok: false, reason: 'refused' }],
])('%s is read', async (_, ask, answer, expected) => {
  // Starts a server per row that gives the same answer to whatever is asked, so the path plays no
  // part here.
  const { address } = await serve(() => answer);
  expect(await ask(boxLibrary({ address, getToken: () => 'token' }))).toEqual(expected);
});

test('the server learns who links and opens a file, and what is looked for', async () => {
  // Empty answers are enough, because the three calls report a bad answer in their result and
  // don't throw.
  const { address, seen } = await serve(() => ({}));
  const library = boxLibrary({ address, getToken: () => 'token' });
  await link(library);
  await convert(library);
  await library.image('find_in_chat', 'ses/1', { query: 'срок оплаты', budget: '10' }, signal);
  const file = `/v1/files/${FILE_ID}`;
  // The query in UTF-8 percent encoding, with the space as a plus sign, which is how
  // URLSearchParams writes it.
  const words = '%D1%81%D1%80%D0%BE%D0%BA+%D0%BE%D0%BF%D0%BB%D0%B0%D1%82%D1%8B';
  // Compares the named fields and leaves others, such as further headers, open. The array's length
  // must match too, so an additional request would fail the test.
  expect(seen).toMatchObject([
    { line: `POST ${fileThreadLinkPath(FILE_ID, 'ses/1')}`, body: '{"linkedBy":"model"}' },
    { line: `POST ${file}/convert`, headers: { 'x-orvanta-document-opening': 'tool' }, body: '' },
    { line: `GET /v1/files/threads/ses%2F1/find?query=${words}&budget=10` },
  ]);
});
