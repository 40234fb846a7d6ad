import { expect, test } from 'vitest';
import { isTabNavigable } from './tab-navigable.ts';

test.each<[address: string, asPage: boolean, asFrame: boolean]>([
  ['https://site.test/', true, true],
  ['about:blank', true, true],
  ['about:srcdoc', false, true],
  ['data:text/html,x', false, true],
  ['blob:https://site.test/1', false, true],
  ['chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai/index.html', false, true],
  ['chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai.test/', false, false],
  ['chrome://settings/', false, false],
  ['file:///etc/passwd', false, false],
  ['javascript:alert(1)', false, false],
  ['site.test', false, false],
])('%s', (address, asPage, asFrame) => {
  expect([isTabNavigable(address, true), isTabNavigable(address, false)]).toEqual([asPage, asFrame]);
});
