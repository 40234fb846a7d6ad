/*
 * Checks what a thread shows for the entries of an engine's history: which of them merge into one
 * answer, which are hidden, and how an answer that broke off is told. The small builders below
 * make raw entries, and `told` flattens the resulting messages into lines that a table can
 * compare. Later tests look at what those lines leave out, such as times, tokens, attachments and
 * ids. The last ones cut a history at the person's last message and replay that turn as events,
 * which has to give the same answer as reading it.
 */
import { expect, test } from 'vitest';
import { documentForModel } from '../../../shared/document-in-message.ts';
import { markdownDataUrl } from '../../../shared/markdown-data-url.ts';
import { MESSAGE_ID_MARK } from '../../../shared/message-marks.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import { buildPromptParts } from '../following/prompt-parts.ts';
import { historyToThreadMessages } from './history-to-messages.ts';
import { latestTurn, latestTurnEntries, splitUnfinishedTurn, turnEvents } from './latest-turn.ts';
import { engineMessageOrder } from './session-history.ts';
import { TurnAccumulator } from './turn-accumulator.ts';

const text = (written: string, more: object = {}) => ({ type: 'text', text: written, ...more });
const user = (id: string, ...parts: object[]) => ({ info: { id, role: 'user', time: { created: 1 } }, parts });
/**
 * `info` is spread last, so a case can replace any default. The answer is complete unless its
 * `time` is overridden.
 */
const said = (id: string, info: object, ...parts: object[]) => ({
  info: { id, role: 'assistant', time: { created: 2, completed: 3 }, ...info },
  parts,
});
/**
 * Replaces the whole `time` of `said`, not just a part of it, so `completed` is gone and the
 * answer counts as still being written.
 */
const running = { time: { created: 2 } };
const aborted = { error: { name: 'MessageAbortedError' } };
/**
 * The cases reuse one `callID` on purpose, to see that calls within an answer still get ids of
 * their own.
 */
const tool = (callID: string, status = 'completed') => ({
  type: 'tool',
  tool: 'read',
  callID,
  state: { status, output: '' },
});
/**
 * The entry has the user's role although no person wrote it. `more` can turn `auto` off, for a
 * summary that the person asked for, or add `overflow`, after which the engine may ask the last
 * question again.
 */
const compaction = (id: string, more: object = {}) => user(id, { type: 'compaction', auto: true, ...more });
const summary = (id: string, written: string, info: object = {}) => said(id, { summary: true, ...info }, text(written));
const note = (id: string, metadata: object) =>
  user(id, text('Промпт', { synthetic: true, metadata: { orvantaNote: 'task-fired', ...metadata } }));

const question = user('q', text('Сравни'), { type: 'file', mime: 'image/png', url: 'data:image/png;base64,AA==' });
/**
 * The mark has the same value each time, so two questions built with it count as one even when
 * their words differ.
 */
const typed = (written: string) => text(written, { metadata: { [MESSAGE_ID_MARK]: 'typed' } });
/**
 * The words of `question` with a second text where its image was. Only a text that names the
 * attachment makes this a copy of that question.
 */
const asNamed = (named: string) => [text('Сравни'), text(named)];
/**
 * An answer that failed because the conversation was too long, then the request to sum it up. A
 * case adds a written summary and a question, which is hidden if it repeats the one before.
 */
const overflow = [
  said('a', { error: { name: 'ContextOverflowError' } }, text('Раз')),
  compaction('c', { overflow: true }),
];

/** A line for each message: who, what, and how it ended. */
function told(messages: readonly MessageRecord[]): string[] {
  return messages.map(({ role, content, status }) => {
    // A tool call shows its summary, or its id if it has none, in brackets. That is how a finished
    // summary of the conversation comes out as `[Было]`.
    const texts = content.map((part) =>
      part.type === 'tool-call' ? `[${part.args.summary ?? part.toolCallId}]` : part.text,
    );
    // Only an incomplete status leaves a trace, so a line without a reason may stand for a
    // finished answer or for one still running. A question with a single empty text gives `> `
    // with its trailing space.
    return [
      role === 'user' ? '>' : '<',
      ...texts,
      ...(status?.type === 'incomplete' ? [`(${status.reason})`] : []),
    ].join(' ');
  });
}

// Each row has a title, the raw entries and the expected lines. An unfinished answer is an error
// only once another question follows it; at the end of the history it may still go on. A failed
// attempt leaves nothing behind when a later one succeeds. A summary that failed makes the answer
// an error if the engine needed it, but not if the person asked for it.
test.each([
  [
    'steps of one turn are one answer',
    [question, said('a', {}, text('Раз'), tool('t')), said('b', {}, text('Два'))],
    ['> Сравни', '< Раз [t] Два'],
  ],
  ['an answer that has not begun', [question, said('a', running)], ['> Сравни']],
  [
    'an answer that was lost with the engine',
    [question, said('a', running, text('Раз')), user('r', text('Ещё')), said('b', running, text('Два'))],
    ['> Сравни', '< Раз (error)', '> Ещё', '< Два'],
  ],
  ['an answer that was stopped', [question, said('a', aborted, text('Раз'))], ['> Сравни', '< Раз (cancelled)']],
  [
    'an attempt that failed, and one that did not',
    [question, said('a', { error: {} }), said('b', {}, text('Раз'))],
    ['> Сравни', '< Раз'],
  ],
  [
    'calls that share an id',
    [question, ...['a', 'b', 'c'].map((id) => said(id, {}, tool('t')))],
    ['> Сравни', '< [t] [t#1] [t#2]'],
  ],
  [
    'a task speaks for itself',
    [note('n', { orvantaNoteLabel: 'Сработала' }), said('a', {}, text('Раз'))],
    ['> Сработала', '< Раз'],
  ],
  ['a note without a label', [note('n', {})], ['> Промпт']],
  [
    'words that the engine adds',
    [user('q', text('Прочти'), text('Called the Read tool', { synthetic: true }))],
    ['> Прочти'],
  ],
  [
    'a question that the engine asks again',
    [
      question,
      ...overflow,
      summary('s', 'Было'),
      user('r', ...asNamed('[Attached image/png: file]')),
      said('b', {}, text('Два')),
    ],
    ['> Сравни', '< Раз [Было] Два'],
  ],
  [
    'a question that the engine asks again in other words',
    [
      user('q', typed('Сравни')),
      ...overflow,
      summary('s', 'Было'),
      user('r', typed('Сравни короче')),
      said('b', {}, text('Два')),
    ],
    ['> Сравни', '< Раз [Было] Два'],
  ],
  [
    'a question that only looks like it',
    [question, ...overflow, summary('s', 'Было'), user('r', ...asNamed('Другое')), said('b', {}, text('Два'))],
    ['> Сравни', '< Раз [Было] (error)', '> СравниДругое', '< Два'],
  ],
  [
    'the same question asked by the person',
    [question, said('a', {}, text('Раз')), user('r', ...question.parts)],
    ['> Сравни', '< Раз', '> Сравни'],
  ],
  ['a summary before any answer', [question, compaction('c'), summary('s', 'Было')], ['> Сравни', '< [Было]']],
  [
    'a summary that the person asked for, and that failed',
    [question, said('a', {}, text('Раз')), compaction('c', { auto: false }), summary('s', 'Бы', aborted)],
    ['> Сравни', '< Раз'],
  ],
  [
    'a summary that the engine needed, and that failed',
    [question, said('a', {}, text('Раз')), compaction('c'), summary('s', 'Бы', { error: {} })],
    ['> Сравни', '< Раз (error)'],
  ],
  ['what is no message', [null, 5, { role: 'system' }, { id: 'q', role: 'user' }, question], ['> ', '> Сравни']],
])('history: %s', (_, entries, lines) => {
  expect(told(historyToThreadMessages(entries))).toEqual(lines);
});

test('an answer that went round in circles says so, and only that one', () => {
  const limited = user('3', text('', { synthetic: true, metadata: { orvanta_compaction_limit: true } }));
  // One answer with two summaries after it and nothing said in between. This alone isn't an error;
  // the `limited` entry behind it makes it one.
  const twice = [
    said('a', {}, text('Раз')),
    compaction('1'),
    summary('s1', 'Было'),
    compaction('2'),
    summary('s2', 'Было'),
  ];
  const lines = told(
    historyToThreadMessages([question, ...twice, limited, question, ...twice, note('n', {}), ...twice]),
  );
  // The six lines are question, answer, question, answer, note, answer. Only the first turn
  // contains `limited`, and the entry gets no line of its own.
  expect(lines.map((line) => line.endsWith('(error)'))).toEqual([false, true, false, false, false, false]);
  const [, answer] = historyToThreadMessages([question, ...twice, limited]);
  expect(answer?.status).toMatchObject({ error: expect.stringContaining('Даже сжатый разговор не помещается') });
});

test('messages carry their times, size and names', () => {
  // The note is filtered out so that the three names meet the question, the merged answer of `a`
  // and `b`, and the answer that is still running.
  const [asked, answer, unfinished] = historyToThreadMessages([
    user('q', text('Используй навыки «Отчёт» и «mail».'), text('Сравни /mail')),
    said('a', { time: { created: 5, completed: 6 }, tokens: { total: 7 } }, text('Раз')),
    said('b', { time: { created: 8, completed: 9 } }, text('Два')),
    note('n', {}),
    said('c', running, text('Три')),
  ]).filter(({ metadata }) => !metadata?.custom.note);
  // The sentence about skills is cut from the text and read into `skills`. `mail` isn't listed
  // there, as the text already names it as `/mail`.
  expect(asked).toEqual({
    id: 'q',
    engineId: 'q',
    role: 'user',
    content: [{ type: 'text', text: 'Сравни /mail' }],
    metadata: { custom: { skills: ['Отчёт'], sentAt: 1 } },
  });
  // The merged answer begins with `a` at 5 and ends with `b` at 9, so the 6 in between is dropped.
  // The token count comes from `a`, as `b` has none.
  expect(answer).toMatchObject({ id: 'a', metadata: { custom: { sentAt: 5, finishedAt: 9, usedTokens: 7 } } });
  expect(unfinished?.metadata).toEqual({ custom: { sentAt: 2 } });
});

test('attachments come back as they were attached', () => {
  const fileId = `fil_${'0'.repeat(32)}`;
  const document = documentForModel({ id: '0123456789ab', name: 'Отчёт', markdown: '# Итог', fileIds: [fileId] });
  const file = (mime: string, url: string, more: object = {}) => ({ type: 'file', mime, url, ...more });
  const [message] = historyToThreadMessages([
    user(
      'q',
      file('image/png', 'data:image/png;base64,AA==', { id: 'p', filename: 'a.png' }),
      file('text/markdown', markdownDataUrl(document), { filename: 'Отчёт.docx' }),
      file('text/markdown', markdownDataUrl('# Итог')),
      file('', 'data:,a'),
      file('image/png', 'https://example.org/a.png'),
    ),
  ]);
  const data = markdownDataUrl('# Итог');
  // `toMatchObject` also compares the length of an array, so four results for five files prove
  // that the one with a web address is left out. The second file loses the wrapper that the model
  // was given: its data is the bare markdown again, and the file ids from the wrapper stand beside
  // it. A missing name and an empty type get defaults.
  expect(message?.attachments).toMatchObject([
    { id: 'p', type: 'image', name: 'a.png', content: [{ type: 'image', image: 'data:image/png;base64,AA==' }] },
    {
      id: 'history-file-1',
      type: 'document',
      name: 'Отчёт.docx',
      fileIds: [fileId],
      content: [{ type: 'file', data }],
    },
    { type: 'document', name: 'файл', content: [{ data }] },
    { type: 'file', contentType: 'application/octet-stream', content: [{ data: 'data:,a' }] },
  ]);
});

test.each(['Сравни', ''])('what stayed behind and when the person asked come back with the message «%s»', (words) => {
  const file = { type: 'file', contentType: 'text/plain', status: { type: 'complete' } } as const;
  const sent = { ...file, id: '1', name: 'a.png', contentType: 'image/png', type: 'image' } as const;
  const attachments = [
    { ...file, id: '0', name: 'пустой.txt', leftOut: 'Файл пустой.' },
    { ...sent, content: [{ type: 'image', image: 'data:image/png;base64,AA==' }] } as const,
  ];
  // The parts come from the code that builds a real prompt, so this fails when writing and reading
  // no longer agree.
  const parts = buildPromptParts({ id: 'typed', askedAt: 1000, skills: [], text: words, attachments });
  const asked = { info: { id: 'q', role: 'user', time: { created: 5000 } }, parts };
  const [question, answer] = historyToThreadMessages([
    asked,
    said('a', { time: { created: 6000, completed: 9000 } }, text('Раз')),
  ]);
  expect(question).toMatchObject({
    content: [{ text: words }],
    attachments: [{ name: 'пустой.txt', leftOut: 'Файл пустой.', type: 'file' }, { name: 'a.png' }],
  });
  // The answer counts from when the person asked, 1000, and not from the engine's 5000 or its own
  // beginning at 6000. Its end is still the engine's 9000.
  expect(answer!.metadata!.custom).toEqual({ sentAt: 1000, finishedAt: 9000 });
});

test('the engine’s messages in their order, and which of them are the person’s', () => {
  const entries = [
    question,
    ...overflow,
    summary('s', 'Было'),
    { ...question, info: { id: 'r', role: 'user' } },
    note('n', {}),
  ];
  // The entry without an id is dropped. The compaction `c` and the repeated question `r` belong to
  // the engine despite their user role, while the note counts as the person's.
  expect(
    engineMessageOrder([...entries, { info: { role: 'user' }, parts: [] }]).map(({ id, role }) => `${id} ${role}`),
  ).toEqual(['q user', 'a assistant', 'c engine', 's assistant', 'r engine', 'n user']);
  // The default `[]` makes `flatMap` skip messages without an `engineId`, here the answer. The
  // repeated question is missing because it doesn't become a message.
  expect(historyToThreadMessages(entries).flatMap(({ engineId = [] }) => engineId)).toEqual(['q', 'n']);
});

const begun = said('b', running, text('Два'));
// The number says how many entries belong to the unfinished turn, counted from behind the person's
// last message. A finished step counts too: in the first row `a` and `begun` make 2. An error
// settles an answer even without `completed`, and with no question before it there is no turn to
// split off.
test.each([
  ['in the middle of an answer', [question, said('a', {}), begun], 2],
  ['with a question', [begun, question], 0],
  ['with a whole answer', [question, said('a', {})], 0],
  ['with a summary under way', [question, said('a', {}), compaction('c'), summary('s', 'Бы', running)], 3],
  [
    'with summaries that the person has asked for',
    [
      question,
      said('a', {}),
      ...['c', 'd'].flatMap((id) => [compaction(id, { auto: false }), summary('s', '', running)]),
    ],
    0,
  ],
  ['with a failed one', [question, said('a', { ...running, error: {} })], 0],
  ['before anybody asked', [begun], 0],
  ['nowhere', [], 0],
])('a history that ends %s', (_, entries, unfinished) => {
  const split = splitUnfinishedTurn(entries);
  expect(split?.unfinished.length ?? 0).toBe(unfinished);
  // Both halves together must give back the history, with no entry lost, doubled or moved.
  if (split) expect([...split.settled, ...split.unfinished]).toEqual(entries);
});

test('a turn comes to the same by its events as by its history', () => {
  const reasoning = { type: 'reasoning', text: 'Хм', time: { start: 1, end: 4 } };
  // An event carries a part without the message around it, so each part needs an id of its own,
  // such as `a-0`, and the `messageID` that it belongs to.
  const entries = [
    question,
    said('a', { tokens: { total: 7 } }, reasoning, tool('t'), text('Раз')),
    compaction('c'),
    summary('s', 'Было'),
    said('b', {}, tool('u', 'error'), text('Два')),
  ].map(({ info, parts }) => ({
    info,
    parts: parts.map((part, index) => ({ ...part, id: `${info.id}-${index}`, messageID: info.id })),
  }));
  const turn = new TurnAccumulator();
  for (const event of turnEvents(latestTurnEntries(entries), 'session')) turn.ingest(event);
  // `latestTurn` cuts off the question itself, so it gets the whole history, while the events
  // above are made from entries already cut.
  const answer = latestTurn(entries);
  expect(turn.content()).toEqual(answer?.content);
  // The turn starts at 2, when its first answer was created, and the 7 tokens are those of `a`,
  // the only entry that has a count.
  expect([turn.timing().startedAt, turn.usedTokens()]).toEqual([2, 7]);
});
