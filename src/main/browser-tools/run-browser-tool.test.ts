/*
 * Runs one long chain of calls against a test site and compares the outcome recorded in each
 * answer's metadata. The calls share a session named `told`, so each row depends on where the rows
 * before it have left the tab.
 */
import { afterAll, expect, test } from 'vitest';
import type { BrowserOutcome } from '../../shared/browser-outcome.ts';
import { startBrowserTools } from './test-browser-tools.ts';

const { site, call, visit, close } = await startBrowserTools();
afterAll(close);

/**
 * The `.invalid` ending is reserved and never resolves, so loading this address fails without any
 * server being involved.
 */
const NOWHERE = 'http://nowhere.invalid';

test('each answer says what has come of the call', async () => {
  const outcomeOf = async (tool: string, args: object) =>
    (await call('told', tool, args, { consented: [site.origin, NOWHERE] })).metadata.browserOutcome;
  const to = (path: string) => ({ url: site.origin + path });
  const order = (handoff: string) => ({ values: { Имя: 'Анна', Пароль: 'x' }, handoff });
  // The order is part of the test: going back is `nowhere-back` at first, but `went-back` once
  // following "Каюта 2" has added a page to return to.
  const calls: readonly (readonly [tool: string, args: object, outcome: BrowserOutcome])[] = [
    ['look', { tabId: 'x' }, 'no-such-tab'],
    ['form', {}, 'no-fields'],
    ['table', {}, 'no-tables'],
    ['table', { n: 't9' }, 'no-such-table'],
    ['navigate', { url: 'два слова' }, 'bad-address'],
    ['navigate', { url: 'back' }, 'nowhere-back'],
    ['navigate', { url: 'forward' }, 'nowhere-forward'],
    ['go', { back: true }, 'nowhere-back'],
    ['go', { text: 'Каюта 2' }, 'moved-on'],
    ['go', { back: true }, 'went-back'],
    ['go', { ref: 'l99' }, 'broken-off'],
    ['go', {}, 'misworded-call'],
    ['watch', { until: 'человек' }, 'nothing-handed-over'],
    ['flow', { steps: [{ nav: NOWHERE }] }, 'broken-off'],
    ['navigate', { url: NOWHERE }, 'page-not-loaded'],
    ['look', {}, 'page-not-loaded'],
    ['navigate', to('/messenger'), 'done'],
    ['go', { text: 'Послать' }, 'left-to-person'],
    ['navigate', to('/order'), 'done'],
    // Nothing on that page has a number yet; the refusal gives them.
    ['fill', { values: { f99: 'x' } }, 'other-page'],
    ['fill', { values: { f99: 'x' } }, 'no-such-field'],
    ['fill', { values: { Пароль: 'x' } }, 'fields-left'],
    ['fill', { values: { Курьер: 'x' } }, 'nothing-filled'],
    ['go', { text: 'Присылать новости о парусах' }, 'acted'],
    ['fill', order('Такой нет'), 'not-handed-over'],
    ['fill', order('Отправить заказ'), 'handed-over'],
  ];
  // This has to come before the visit, while the session has no page yet.
  expect(await outcomeOf('look', {})).toBe('no-page');
  await visit('told', '/cabins');
  const told: unknown[] = [];
  // One call at a time, since they work on the same tab; keeping tool and arguments beside the
  // outcome lets a failed comparison show which call differed.
  for (const [tool, args] of calls) told.push([tool, args, await outcomeOf(tool, args)]);
  expect(told).toEqual(calls);
}, 60_000);
