import { BlockList, isIPv6 } from 'node:net';

/** IPv4 addresses written as IPv6 ones are judged by these too. */
const LOOPBACK = new BlockList();
LOOPBACK.addSubnet('127.0.0.0', 8, 'ipv4');
LOOPBACK.addAddress('0.0.0.0', 'ipv4');
LOOPBACK.addSubnet('::', 96, 'ipv6');

/** Whether the host of an address is this computer. */
export function isLoopback(hostName: string): boolean {
  const host = hostName
    .toLowerCase()
    .replace(/\.+$/, '')
    .replace(/^\[(.*)\]$/, '$1');
  if (host === 'localhost' || host === 'localhost.localdomain' || host.endsWith('.localhost')) return true;
  return LOOPBACK.check(host, isIPv6(host) ? 'ipv6' : 'ipv4');
}
