import { readdirSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { isRestorableUrl, readTabRecords, type StoredTab, tabRecordsText, tabsFile } from './tabs-file.ts';

const { logger } = createTestLog();
const tab = (number: number, change: object = {}) => ({
  ...{ id: `tab-0a1b2c-${number}`, url: 'https://a.ru/', title: 'A', openedBy: 'person' },
  ...change,
});

function read(text: string) {
  const folder = temporaryFolder();
  writeFileSync(tabsFile(folder), text);
  const threads = readTabRecords(tabsFile(folder), logger);
  return { threads: Object.fromEntries(threads ?? []), files: readdirSync(folder) };
}

test('what is damaged in the list of tabs goes, and the rest stays', () => {
  const threads = {
    chat: {
      active: 'tab-0a1b2c-9',
      tabs: [
        tab(1, { title: `${'a'.repeat(511)}😀`, openedBy: 'nobody', favicon: 'file:///icon', presetSite: 7, more: 1 }),
        tab(1, { url: 'https://b.ru/' }),
        tab(2, { url: 'file:///etc/passwd' }),
        tab(0),
        null,
      ],
    },
    empty: { active: null, tabs: [tab(1, { url: 'about:blank' })] },
    broken: { tabs: 'none' },
    ['x'.repeat(257)]: { active: null, tabs: [tab(3)] },
  };
  expect(read(JSON.stringify({ version: 1, threads })).threads).toEqual({
    chat: { active: null, tabs: [tab(1, { title: 'a'.repeat(511) })] },
  });
});

test.each([
  ['of a newer version', '{"version":2,"threads":{"chat":{}}}'],
  ['cut in half', '{"version":1,"threads":{"chat":{"act'],
])('a list %s is set aside', (_, text) => {
  expect(read(text)).toEqual({ threads: {}, files: [expect.stringMatching(/^browser-tabs\.json\.damaged-/)] });
});

test('of a list that grows too large, the oldest chats are left out', () => {
  const large = tab(1, { title: 'я'.repeat(1_500_000) }) as StoredTab;
  const chats = ['a', 'b', 'c', 'd'].map((id) => [id, { active: null, tabs: id === 'b' ? [] : [large] }] as const);
  const text = tabRecordsText(chats);
  expect(Object.keys(JSON.parse(text).threads)).toEqual(['c', 'd']);
  expect(text.endsWith('}}\n')).toBe(true);
});

test.each([
  ['http://a.ru/', true],
  ['about:blank', false],
  ['https://user:pass@a.ru/', false],
  ['data:text/html,a', false],
  [`https://a.ru/${'a'.repeat(8192)}`, false],
])('%.40s can be opened again later: %s', (address, restorable) => {
  expect(isRestorableUrl(address)).toBe(restorable);
});
