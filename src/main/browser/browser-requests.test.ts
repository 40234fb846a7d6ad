import { expect, test } from 'vitest';
import {
  readAgentModeRequest,
  readAllowSiteRequest,
  readBounds,
  readNavigateRequest,
  readOpenRequest,
  readPlaceRequest,
  readPresetSitesRequest,
  readTabRequest,
} from './browser-requests.ts';

const tab = { sessionID: 'chat', tabId: 'tab' };
const bounds = { x: 0.4, y: 10.5, width: 1, height: 100_000 };

test.each<[(payload: unknown) => unknown, unknown, unknown]>([
  [readTabRequest, { ...tab, extra: 1 }, tab],
  [readTabRequest, { ...tab, tabId: 't'.repeat(257) }, null],
  [readTabRequest, { ...tab, sessionID: '' }, null],
  [readTabRequest, null, null],
  [readNavigateRequest, { ...tab, action: 'reload-fresh' }, { ...tab, action: 'reload-fresh' }],
  [readNavigateRequest, { ...tab, action: 'stop' }, null],
  [readAgentModeRequest, { sessionID: 'chat', mode: 'auto' }, { sessionID: 'chat', mode: 'auto' }],
  [readAgentModeRequest, { sessionID: 'chat', mode: 'AUTO' }, null],
  [readBounds, bounds, { x: 0, y: 11, width: 1, height: 100_000 }],
  [readBounds, { ...bounds, width: 0 }, null],
  [readBounds, { ...bounds, x: -1 }, null],
  [readBounds, { ...bounds, y: 100_001 }, null],
  [readBounds, { ...bounds, x: Number.NaN }, null],
  [readBounds, { ...bounds, x: '1' }, null],
  [readPlaceRequest, undefined, { sessionID: null, bounds: null }],
  [readAllowSiteRequest, { sessionID: 'chat', site: 'example.com' }, { sessionID: 'chat', site: 'example.com' }],
  [readAllowSiteRequest, { sessionID: 'chat', site: 'example.com/a' }, { sessionID: 'chat', site: null }],
  [readPresetSitesRequest, { sessionID: 'chat' }, null],
  [
    readPresetSitesRequest,
    { sessionID: 'chat', sites: ['a.ru', '', 7, 'x'.repeat(2049)] },
    { sessionID: 'chat', sites: ['a.ru'] },
  ],
  [readOpenRequest, { url: 'example.com' }, { ok: false, reason: 'Откройте чат, чтобы открыть в нём страницу.' }],
  [
    readOpenRequest,
    { sessionID: 'chat', url: 'wiki', tabId: '' },
    {
      ok: true,
      value: { sessionID: 'chat', url: 'http://wiki/', ifUnresolved: 'https://yandex.ru/search/?text=wiki' },
    },
  ],
])('%o reads %j as %j', (read, payload, request) => {
  expect(read(payload)).toEqual(request);
});

test('only the first 50 preset sites are read, usable or not', () => {
  const sites = ['', ...Array.from({ length: 59 }, (_, index) => `site-${index}.ru`)];
  expect(readPresetSitesRequest({ sessionID: 'chat', sites })?.sites).toEqual(sites.slice(1, 50));
});

test('an address that cannot be opened is refused with an example', () => {
  for (const url of ['javascript:alert(1)', 'a'.repeat(8_000_000)]) {
    expect(readOpenRequest({ sessionID: 'chat', url })).toEqual({
      ok: false,
      reason: expect.stringMatching(/^Такой адрес не открыть: нужен адрес сайта, например \S+\.$/),
    });
  }
});
