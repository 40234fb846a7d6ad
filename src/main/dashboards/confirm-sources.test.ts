/*
 * Puts a small chat history through `turnTrail` and `confirmSources` together and compares the
 * sources and notes that come out. Nearly every test goes through `check`, which confirms a single
 * source against the turn that the message `second` begins. What lies before that turn, after it
 * or failed within it is there to be rejected.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../contract/json-object.ts';
import type { EngineMessage } from '../../shared/engine-session.ts';
import { confirmSources, needsCheck } from './confirm-sources.ts';
import { turnTrail } from './turn-trail.ts';

const person = (id: string, ...parts: JsonObject[]): EngineMessage => ({ info: { id, role: 'user' }, parts });
const says = (id: string, text: string) => person(id, { type: 'text', text });
/**
 * The tool's name doubles as the message's id, which is how `check` can name `websearch` as a
 * message. `state` is spread last, so a test can turn `completed` into `error`.
 */
const call = (tool: string, state: JsonObject): EngineMessage => ({
  info: { id: tool, role: 'assistant' },
  parts: [{ type: 'tool', tool, state: { status: 'completed', ...state } }],
});
const fetched = (url: string, state = {}) => call('webfetch', { input: { url }, output: '…', ...state });

/**
 * The turn under test runs from `second` up to `third`. `summary` and `on` have the role of the
 * user but are not the person's words: they neither begin a turn nor can be quoted.
 */
const HISTORY = [
  says('first', 'Выручка за март\n— всё  ещё 5 млн'),
  fetched('https://old.ru/page'),
  says('second', 'Покажи это на дашборде'),
  fetched('http://site.ru/a#top'),
  fetched('https://failed.ru', { status: 'error' }),
  // The engine sums a long turn up and goes on with it.
  person('summary', { type: 'compaction' }),
  person('on', { type: 'text', synthetic: true, text: 'Выручка выросла. Continue' }),
  call('go', { metadata: { browserTab: { id: 'tab', url: 'https://browser.ru/' } } }),
  call('websearch', { output: '{"results":[{"url":"https://found.ru/x?q=%d0%b0"}]}' }),
  call('orvanta_call_tool', { output: '{"link":"https:\\/\\/crm.ru\\/deal\\/7"} (see https://crm.ru/deal/8).' }),
  says('third', 'И ещё'),
  fetched('https://later.ru'),
];
/**
 * With one source given, the notes speak of `sources[0]`. The connector's answer comes after
 * `websearch` and still counts, so the whole turn is looked at, not just the part up to that
 * message.
 */
const check = (source: JsonObject, earlier?: readonly JsonObject[]) => {
  const { sources, notes, changed } = confirmSources([source], turnTrail(HISTORY, 'websearch'), earlier);
  return { source: sources[0], notes, changed };
};
/**
 * Without addresses it still has `links`, as an empty list.
 */
const web = (...urls: string[]) => ({ id: 's', kind: 'web', links: urls.map((url) => ({ url, title: 'Страница' })) });

test('a link stays as the turn has seen its page', () => {
  const given = web('https://WWW.site.ru/a/', 'https://browser.ru', 'http://found.ru/x?q=%D0%B0#part');
  expect(check(given)).toEqual({
    source: web('http://site.ru/a#top', 'https://browser.ru/', 'https://found.ru/x?q=%d0%b0'),
    notes: [],
    changed: true,
  });
});

// In order: opened before the turn, failed to open, opened after the turn, carrying a user name,
// and lacking a scheme. The last two resemble a page that was opened and still don't match it.
test.each(['https://old.ru/page', 'https://failed.ru', 'https://later.ru', 'https://me@site.ru/a', 'site.ru/a'])(
  'the link %s is dropped, and both the person and the model are told',
  (url) => {
    const unconfirmed = { ...web('http://site.ru/a#top'), unconfirmed: true };
    const { source, notes } = check(web(url, 'http://site.ru/a#top'));
    expect(source).toEqual(unconfirmed);
    expect(notes).toEqual([
      `sources[0] ("s").links: ${url} was not opened and not found by a web search in this turn, so the dashboard shows no link and marks the source «адрес не подтверждён». Open the page (webfetch) and call show_artifact again to keep the link.`,
    ]);
    // When no link is left, the field goes too instead of staying as an empty list.
    expect(check(web(url)).source).toEqual({ id: 's', kind: 'web', unconfirmed: true });
  },
);

test('an earlier version vouches for its links', () => {
  // This page was opened before the turn, so only the earlier source can confirm it, and its
  // spelling without the final slash is kept.
  expect(check(web('https://old.ru/page/'), [web('https://old.ru/page')])).toMatchObject({
    source: web('https://old.ru/page'),
    notes: [],
  });
});

test('what a connector answered confirms the links of connectors only', () => {
  // The first address has escaped slashes in the answer, the second is followed by `).`; both must
  // be read without these.
  const links = [{ url: 'https://crm.ru/deal/7' }, { url: 'https://crm.ru/deal/8' }];
  expect(check({ kind: 'connector', links })).toEqual({
    source: { kind: 'connector', links },
    notes: [],
    changed: false,
  });
  expect(check({ kind: 'web', links }).source).toEqual({ kind: 'web', unconfirmed: true });
  expect(check({ kind: 'connector', links: [{ url: 'https://crm.ru/deal/9' }] }).notes).toEqual([
    'sources[0].links: https://crm.ru/deal/9 came in no connector answer and was opened by no page in this turn, so the dashboard shows no link and marks the source «адрес не подтверждён». Give the address the connector answered with.',
  ]);
});

// The first quote differs in case, `ё`, spaces and the kind of dash. The second stands only in the
// synthetic message `on`, and the `message` given with it doesn't help, as a quote decides alone.
test.each<[string, JsonObject, string | undefined, JsonObject?]>([
  ['typed a little differently', { kind: 'user_words', quote: 'выручка за Март – все ещё' }, 'first'],
  ['never said', { kind: 'user_words', quote: 'Выручка выросла', message: 'first' }, undefined],
  ['no quote, but a message', { kind: 'conversation', message: 'third' }, 'third'],
  ['no quote, a message of nobody', { kind: 'user_words', message: 'on' }, 'second'],
  ['no quote, known from before', { kind: 'conversation' }, 'first', { id: 's', message: 'first' }],
  ['no quote at all', { kind: 'user_words' }, 'second'],
  ['no quote in a conversation', { kind: 'conversation' }, undefined],
  ['not of words', { kind: 'file', quote: 'Выручка', message: 'first' }, undefined],
])('words are traced to the message that holds them: %s', (_, source, message, earlier) => {
  const { source: checked, notes } = check({ id: 's', ...source }, earlier && [earlier]);
  expect(checked?.message).toBe(message);
  expect(notes).toEqual(
    source.quote === 'Выручка выросла'
      ? [
          'sources[0] ("s").quote: "Выручка выросла" is in no message of the person in this chat, so the source links to no message. Quote the person\'s words exactly as they were written.',
        ]
      : [],
  );
});

// Entries without an address are no links, so dropping them leaves neither a note nor the mark
// `unconfirmed`.
test('what the model claims of the check itself is taken back', () => {
  expect(check({ kind: 'file', unconfirmed: true, links: [{ title: 'no address' }, 7] })).toEqual({
    source: { kind: 'file' },
    notes: [],
    changed: true,
  });
});

test('sources that name only a file need no check', () => {
  expect([{ kind: 'file', file: 'a.xlsx' }, { kind: 'user_words' }, web()].map(needsCheck)).toEqual([
    false,
    true,
    true,
  ]);
});

test('endless addresses cost no time', () => {
  // A pattern that tried again at every bracket would take quadratic time here. The `c` added in
  // the answer keeps the brackets from being the end, so nothing is cut off and the two addresses
  // differ.
  const endless = `https://a.ru/${'/'.repeat(1e6)}b${')'.repeat(1e6)}`;
  const trail = turnTrail([says('one', 'a'), call('orvanta_x', { output: `${endless}c` })], 'one');
  expect(confirmSources([{ kind: 'connector', links: [{ url: endless }] }], trail).notes).toHaveLength(1);
});
