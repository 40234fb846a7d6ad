import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { createAgentSites } from './agent-sites.ts';

function openSites(file = join(temporaryFolder(), 'anna', 'sites.json')) {
  const told: (readonly string[])[] = [];
  const sites = createAgentSites({ file, onChange: (list) => void told.push(list), logger: createTestLog().logger });
  return { file, sites, told };
}

test('allowed sites are kept, and told of as they change', () => {
  const { file, sites, told } = openSites();
  expect(['https://b.ru', 'http://a.ru:8080', 'https://a.ru/path', 'b.ru'].map(sites.allow)).toEqual([
    ...[true, true, false, false],
  ]);
  expect(sites.forget('https://c.ru')).toBe(true);
  expect(told).toEqual([[], ['https://b.ru'], ['http://a.ru:8080', 'https://b.ru']]);
  expect(openSites(file).sites.list()).toEqual(['http://a.ru:8080', 'https://b.ru']);
});

test('a file that can not be opened now keeps its sites, and is read later', () => {
  const { file, sites } = openSites();
  sites.allow('https://b.ru');
  const text = readFileSync(file, 'utf8');
  rmSync(file);
  mkdirSync(file);
  const later = openSites(file).sites;
  expect([later.list(), later.allow('https://c.ru')]).toEqual([[], false]);
  rmSync(file, { recursive: true });
  writeFileSync(file, text);
  expect(later.allow('https://c.ru')).toBe(true);
  expect(openSites(file).sites.list()).toEqual(['https://b.ru', 'https://c.ru']);
});

test('a file that nobody understands is set aside', () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'sites.json'), '{"version":3,"sites":{}}');
  const { sites } = openSites(join(folder, 'sites.json'));
  expect(sites.allow('https://a.ru')).toBe(true);
  expect(readdirSync(folder)).toEqual(['sites.json', expect.stringContaining('damaged')]);
});
