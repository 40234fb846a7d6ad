/*
 * Feeds `parseAgentSites` one overfull list and several texts of the wrong shape.
 */
import { expect, test } from 'vitest';
import { parseAgentSites } from './agent-sites-file.ts';

test('a list of allowed sites holds each site once, a thousand at most, and nothing else', () => {
  const sites = Array.from({ length: 1001 }, (_, index) => `https://s${index}.example`);
  // Of 1003 entries, the nonsense and the repeated first site go; 1001 remain, and the cut drops
  // `s1000`.
  const text = JSON.stringify({ version: 2, sites: ['nonsense', sites[0], ...sites] });
  expect(parseAgentSites(text)).toEqual({ version: 2, sites: sites.slice(0, 1000) });
  for (const damaged of ['', '[]', '{"version":3,"sites":[]}', '{"version":2,"sites":{}}']) {
    expect(parseAgentSites(damaged)).toBeNull();
  }
});
