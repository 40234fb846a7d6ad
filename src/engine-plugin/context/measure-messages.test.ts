/*
 * Checks how measureMessages divides a conversation between talk, files and search results. The
 * helpers build parts of known size, so the expected numbers follow from four bytes a token.
 */
import { expect, it } from 'vitest';
import type { EnginePart } from '../engine-interface.ts';
import { measureMessages } from './measure-messages.ts';

const text = (bytes: number): EnginePart => ({ type: 'text', text: 'x'.repeat(bytes) });
const written = (content: string): EnginePart => ({ type: 'text', synthetic: true, text: content });
const file = (mime: string, data: string, filename: string): EnginePart => ({
  type: 'file',
  mime,
  filename,
  url: `data:${mime};base64,${Buffer.from(data).toString('base64')}`,
});
const read = (tool: string, fileId: string, bytes: number, more = {}): EnginePart => ({
  type: 'tool',
  tool,
  // Input and name take 5 + 3 tokens.
  state: { status: 'completed', input: { fileId }, output: 'x'.repeat(bytes), ...more },
});
/**
 * The name is escaped as in markup; the expected rows carry it with a plain "&".
 */
const tag = (files = '') => `<document id="0123456789ab" name="План &amp; смета"${files}>`;

const measure = (...messages: EnginePart[][]) =>
  measureMessages(messages.map((parts) => ({ info: { sessionID: 'chat' }, parts })));

// Columns: title, parts of one message, tokens of the talk, files. 400 synthetic bytes make 100
// tokens: they replace the text file's own 1, add to a picture's flat 1000, and join 8 spoken
// bytes for 102.
it.each([
  ['a text file has its size', [file('text/plain', 'x'.repeat(400), 'a.txt')], 0, [['a.txt', 100]]],
  [
    'what is written before a text file stands for it',
    [written('x'.repeat(400)), file('text/plain', 'x', 'a.txt')],
    0,
    [['a.txt', 100]],
  ],
  ['and adds to a picture', [written('x'.repeat(400)), file('image/png', 'x', 'a.png')], 0, [['a.png', 1100]]],
  ['before anything else it is part of the talk', [written('x'.repeat(400)), text(8)], 102, []],
  ['and so it is at the end', [text(8), written('x'.repeat(400))], 102, []],
  ['Cyrillic letters take two bytes', [{ type: 'text', text: 'Привет' }], 3, []],
])('%s', (_, parts, messages, files) => {
  expect(measure(parts as EnginePart[])).toEqual({
    messages,
    files: files.map(([name, tokens]) => ({ name, tokens })),
    foundBySearch: 0,
  });
});

it('counts what the document tools read to their documents, also under a name that comes later', () => {
  const attached = file('text/markdown', `${tag(' files="one two"')}${'x'.repeat(4000)}`, 'plan.md');
  // Only the last call tells the name of "late", after the first one has already read it. Names
  // are therefore looked up when all messages have been walked.
  const found = { metadata: { libraryFile: { fileId: 'late', name: 'Отчёт' } } };
  const { files, messages } = measure(
    [read('files_read', 'late', 40), read('files_read', 'nobody', 80)],
    [attached, read('files_read', 'one', 400), read('files_read', 'two', 400), read('files_find', 'never', 80)],
    [read('files_attach', 'late', 40, found)],
  );
  // Rows keep the order of first appearance. "late" has 10 + 10 tokens; "nobody" and "never" have
  // no name and share one row of 20 + 20, at the place of the first. The attached document counts
  // under "one", the first id in its tag, together with the 100 read from it; "two" has the same
  // name but a row of its own.
  expect(files).toEqual([
    { name: 'Отчёт', tokens: 20 },
    { name: 'Другие документы', tokens: 40 },
    { name: 'План & смета', tokens: Math.ceil((Buffer.byteLength(tag(' files="one two"')) + 4000) / 4) + 100 },
    { name: 'План & смета', tokens: 100 },
  ]);
  // Six calls leave at most 8 tokens each in the talk, for input and name; their outputs would add
  // 260.
  expect(messages).toBeLessThan(60);
});

it('keeps what the tool search found apart, and nothing of an output that was compacted', () => {
  const search = read('orvanta_search_tools', 'a', 400);
  const compacted = read('bash', 'a', 4000, { time: { compacted: 1 } });
  const { messages, foundBySearch } = measure([search, compacted]);
  expect(foundBySearch).toBe(100);
  // Inputs and names make 14 tokens; the compacted output would have added 1000.
  expect(messages).toBeLessThan(20);
});
