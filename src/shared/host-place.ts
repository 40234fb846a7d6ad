/**
 * What a host is to this machine: itself, a service address that no page and no agent may reach, or anywhere else in the
 * network, a company's own included.
 */
export type HostPlace = 'this-computer' | 'service' | 'network';

const THIS_COMPUTER = ['127.0.0.0/8', '0.0.0.0/8', '::/96'];
/** They lead to what serves this machine, such as the keys of its cloud. */
const SERVICES = ['169.254.0.0/16', 'fe80::/10', 'fd00:ec2::254/128'];

/** Null for a name, which has to be looked up. Takes brackets, zones and any spelling that a browser would take. */
export function placeOfHost(host: string): HostPlace | null {
  const name = host.toLowerCase().replace(/\.+$/, '');
  if (name === 'localhost' || name === 'localhost.localdomain' || name.endsWith('.localhost')) return 'this-computer';
  const bits = bitsOf(name);
  if (bits === null) return null;
  const liesIn = (networks: readonly string[]) => networks.some((network) => bits.startsWith(prefixOf(network)));
  if (liesIn(THIS_COMPUTER)) return 'this-computer';
  return liesIn(SERVICES) ? 'service' : 'network';
}

function prefixOf(network: string): string {
  const [address = '', length] = network.split('/');
  const bits = bitsOf(address) ?? '';
  return bits.slice(0, Number(length) + (address.includes(':') ? 0 : IPV4_IN_IPV6.length));
}

const IPV4_IN_IPV6 = '0'.repeat(80) + '1'.repeat(16);

/** Of an IPv4 address those of the IPv6 address that stands for it. Null for what is no address. */
function bitsOf(text: string): string | null {
  const address = text.replace(/^\[|\]$|%.*$/g, '');
  const written = `http://${address.includes(':') ? `[${address}]` : address}/`;
  if (!URL.canParse(written)) return null;
  const { hostname } = new URL(written);
  if (/^[\d.]+$/.test(hostname)) return IPV4_IN_IPV6 + binary(hostname.split('.'), 10, 8);
  if (!hostname.startsWith('[')) return null;
  const [before = [], after = []] = hostname
    .slice(1, -1)
    .split('::')
    .map((groups) => groups.split(':').filter(Boolean));
  return binary([...before, ...Array(8 - before.length - after.length).fill('0'), ...after], 16, 16);
}

const binary = (numbers: readonly string[], radix: number, width: number) =>
  numbers.map((number) => Number.parseInt(number, radix).toString(2).padStart(width, '0')).join('');
