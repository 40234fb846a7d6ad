/*
 * Each address goes through the URL parser first, so shownHost gets an encoded host without a
 * default port: ":80" is gone before it looks.
 */
import { expect, test } from 'vitest';
import { shownHost } from './shown-host.ts';

test.each([
  ['https://пример.рф', 'пример.рф'],
  ['http://госуслуги-2027.санкт-петербург.рф:8080', 'госуслуги-2027.санкт-петербург.рф:8080'],
  ['https://www.пример.рф', 'www.пример.рф'],
  ['https://щёголь-в-ёлках.дети', 'щёголь-в-ёлках.дети'],
  ['https://shop.example:8443', 'shop.example:8443'],
  ['http://[::1]:80', '[::1]'],
  // Cyrillic letters that look like "apple" and "paypal".
  ['https://аррӏе.com', 'xn--80ak6aa92e.com'],
  ['https://pаypаl.рф', 'xn--pypl-53dc.xn--p1ai'],
  ['https://münchen.example', 'xn--mnchen-3ya.example'],
])('%s is shown as %s', (address, shown) => {
  expect(shownHost(new URL(address).host)).toBe(shown);
});

// None of these decodes to a Russian name. In "xn--a!" the "!" becomes NaN, which fails the code
// point bound and empties the label.
test.each(['xn--', 'xn--a!', 'xn--99999999999.xn--p1ai', 'xn---', 'xn--80ak6aa92e-'])('%s stays', (host) => {
  expect(shownHost(host)).toBe(host);
});
