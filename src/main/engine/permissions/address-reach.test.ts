/*
 * Checks how an address is judged from its host, a faked name lookup and the proxy settings. The
 * lookup answers from a table, fails for names that aren't in it and never settles for
 * slow.example, so that the 5 ms limit decides. The environment is empty by default, which keeps
 * the proxies of the machine that runs the tests out of the results.
 */
import { expect, test } from 'vitest';
import { addressReach } from './address-reach.ts';

const NAMES: Readonly<Record<string, readonly string[]>> = {
  'news.example': ['93.184.216.34'],
  'crm.office': ['10.0.0.7'],
  'rebound.example': ['93.184.216.34', '127.0.0.1'],
  'mapped.example': ['::ffff:169.254.169.254'],
};

const reach = (address: string | null, environment: NodeJS.ProcessEnv = {}) =>
  addressReach(address, {
    environment,
    timeoutMs: 5,
    async addressesOf(name) {
      if (name === 'slow.example') return new Promise(() => {});
      const found = NAMES[name];
      if (!found) throw new Error('ENOTFOUND');
      return found;
    },
  });

test.each([
  ['https://news.example/a', 'open'],
  ['http://crm.office/', 'open'],
  ['http://192.168.1.1/', 'open'],
  ['http://rebound.example/', 'closed'],
  ['http://mapped.example/', 'closed'],
  ['http://2130706433/', 'closed'],
  ['http://news.example@127.0.0.1:8080/', 'closed'],
  ['http://LOCALHOST./', 'closed'],
  ['http://[::ffff:7f00:1]/', 'closed'],
  ['file:///etc/passwd', 'closed'],
  ['news.example', 'closed'],
  [null, 'closed'],
  ['http://gone.example/', 'unknown'],
  ['http://slow.example/', 'unknown'],
])('%s is %s', async (address, expected) => {
  expect(await reach(address)).toBe(expected);
});

// An https address without a port counts as port 443, so an exception for port 80 leaves the proxy
// in use and one for 443 doesn't.
test.each<[environment: NodeJS.ProcessEnv, expected: string]>([
  [{ HTTPS_PROXY: 'http://proxy:3128' }, 'open'],
  [{ https_proxy: 'http://proxy:3128', NO_PROXY: 'other.example, gone.example:80' }, 'open'],
  [{ http_proxy: 'http://proxy:3128' }, 'unknown'],
  [{ HTTPS_PROXY: 'http://proxy:3128', no_proxy: '.Example' }, 'unknown'],
  [{ HTTPS_PROXY: 'http://proxy:3128', NO_PROXY: 'gone.example:443' }, 'unknown'],
  [{ HTTPS_PROXY: 'http://proxy:3128', NO_PROXY: '*' }, 'unknown'],
])('with %j, a name that only a proxy knows is %s', async (environment, expected) => {
  expect(await reach('https://gone.example/', environment)).toBe(expected);
});

test('a proxy opens no way into this computer', async () => {
  expect(await reach('http://rebound.example/', { HTTP_PROXY: 'http://proxy:3128' })).toBe('closed');
});
