/*
 * Checks that a host is placed by the address it stands for, however it is spelled, and that names
 * other than the localhost ones give null.
 */
import { expect, test } from 'vitest';
import { placeOfHost } from './host-place.ts';

test.each([
  ['127.0.0.1', 'this-computer'],
  ['127.1', 'this-computer'],
  ['2130706433', 'this-computer'],
  ['0177.0.0.1', 'this-computer'],
  ['0x7f.0.0.1.', 'this-computer'],
  ['0.0.0.0', 'this-computer'],
  ['[::1]', 'this-computer'],
  ['::', 'this-computer'],
  ['::ffff:127.0.0.1', 'this-computer'],
  ['[::ffff:7f00:1]', 'this-computer'],
  ['LocalHost.', 'this-computer'],
  ['a.localhost', 'this-computer'],
  ['169.254.169.254', 'service'],
  ['[::ffff:a9fe:a9fe]', 'service'],
  ['fe80::1%eth0', 'service'],
  ['febf::1', 'service'],
  ['fd00:ec2::254', 'service'],
  ['fd00:ec2::255', 'network'],
  ['fec0::1', 'network'],
  ['10.0.0.1', 'network'],
  ['192.168.1.1', 'network'],
  ['[2a00:1450::8]', 'network'],
  ['::ffff:10.0.0.1', 'network'],
  ['localhost.example', null],
  ['127.0.0.1.example', null],
  ['orvanta.example', null],
  ['', null],
])('%s is %s', (host, place) => {
  expect(placeOfHost(host)).toBe(place);
});
