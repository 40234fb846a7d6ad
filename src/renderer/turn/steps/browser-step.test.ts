/*
 * Checks where a browser step is said to have acted, whether its tab can be shown, and which steps
 * tell of a handover to the person.
 */
import { expect, test } from 'vitest';
import { browserPlace, handoverLineOf, isHandoverLine, siteOf, tabJump } from './browser-step.ts';

test('a browser step knows its tab and site from the tab that it used, else from its arguments', () => {
  const args = { tabId: ' t1 ', url: 'https://www.a.ru/x' };
  const place = (browserTab: unknown) => browserPlace({ toolName: 'go', args, artifact: { metadata: { browserTab } } });
  expect(place({ id: 't2', url: 'https://b.ru' })).toEqual({ tabId: 't2', site: 'b.ru', images: [] });
  // A blank id and an address that isn't a string count as missing, so both values come from the
  // arguments, with the id trimmed.
  expect(place({ id: ' ', url: 5 })).toEqual({ tabId: 't1', site: 'a.ru', images: [] });
  expect(place(null)).toEqual({ tabId: 't1', site: 'a.ru', images: [] });
  expect(browserPlace({ toolName: 'read', args })).toBeNull();
});

// URL parsing lowers the case of the host and splits off the port; "ya.ru" has no scheme, so it
// can't be parsed at all.
test.each([
  ['https://WWW.Ya.RU:8080/a', 'ya.ru'],
  ['file:///etc/hosts', null],
  ['about:blank', null],
  ['ya.ru', null],
  [null, null],
])('the site of %s is %s', (address, site) => {
  expect(siteOf(address)).toBe(site);
});

test('a tab that was closed can only be told of', () => {
  expect(tabJump('t1', ['t0', 't1'])).toEqual({ kind: 'show', tabId: 't1' });
  expect(tabJump('t1', ['t0'])).toEqual({ kind: 'closed' });
});

test('only a browser step waits for the person to take over', () => {
  const line = handoverLineOf('flow', 'save');
  expect(isHandoverLine(line ?? '')).toBe(true);
  expect([handoverLineOf('read', 'save'), handoverLineOf('flow', null)]).toEqual([null, null]);
});
