/*
 * Pins down how an address is reduced to a host and an origin, and when it is plain enough to be
 * allowed. The first table checks the target and compares its outboundSite with siteOfAddress. The
 * second gives ready values to the three guards, which accept only the exact form that the
 * reduction itself would produce.
 */
import { expect, test } from 'vitest';
import { agentSiteTargetOf, isAgentOrigin, isAgentSite, isSiteName, siteOfAddress } from './site-address.ts';

const plain = (host: string, origin: string) => ({ host, origin, site: origin, outboundSite: host });
/**
 * Host and origin are still told here, so a person can be asked about them, but nothing lasting
 * can be allowed.
 */
const unclear = (host: string, origin: string) => ({ host, origin, site: null, outboundSite: null });

// The parser takes a backslash for a slash, so that host is shop.example, yet the pattern refuses
// the text as written. A host of only dots is empty once they are stripped.
test.each([
  ['HTTPS://Shop.Example.:8443/cart?a#b', plain('shop.example', 'https://shop.example:8443')],
  ['https://shop.example:443', plain('shop.example', 'https://shop.example')],
  ['http://[::1]:3000/', plain('[::1]', 'http://[::1]:3000')],
  ['https://shop.example@evil.example/', unclear('evil.example', 'https://evil.example')],
  ['https://магазин.рф/', unclear('xn--80aairftm.xn--p1ai', 'https://xn--80aairftm.xn--p1ai')],
  ['https://shop.example\\@evil.example/', unclear('shop.example', 'https://shop.example')],
  [`https://${'a'.repeat(254)}/`, null],
  ['https://.../', null],
  ['ftp://shop.example/', null],
  ['shop.example', null],
])('%s means %j to whoever is asked about it', (address, target) => {
  expect(agentSiteTargetOf(address)).toEqual(target);
  if (target) expect(siteOfAddress(address)).toBe(target.outboundSite);
});

// The default port, a closing slash or a capital makes a value differ from its normal form. An
// underscore parses but isn't in the plain pattern, so it passes as an origin only.
test.each([
  ['https://shop.example', true, true, false],
  ['https://shop.example:443', false, false, false],
  ['https://shop.example/', false, false, false],
  ['https://Shop.example', false, false, false],
  ['https://xn--80aairftm.xn--p1ai', true, true, false],
  ['https://a_b.example', false, true, false],
  ['shop.example', false, false, true],
  ['shop.example:80', false, false, false],
  ['Shop.example', false, false, false],
  ['', false, false, false],
  [7, false, false, false],
])('%j: agent site %s, origin %s, site name %s', (value, site, origin, name) => {
  expect([isAgentSite(value), isAgentOrigin(value), isSiteName(value)]).toEqual([site, origin, name]);
});
