import { BlockList, isIP } from 'node:net';

/** By which proxies the person has this machine reach the network. */
export interface ProxySettings {
  /** The address of a script that names the proxy for each address; then the others don't count. */
  readonly script: string | null;
  /** For plain requests, as an address: "http://proxy.office:3128", "socks5://10.0.0.1:1080". */
  readonly http: string | null;
  readonly https: string | null;
  /** Hosts that are reached straight: names and addresses with "*" in them, networks, "<local>" for names without a dot. */
  readonly exceptions: readonly string[];
}

export const NO_PROXY: ProxySettings = { script: null, http: null, https: null, exceptions: [] };

/** The proxy that the settings name for an address; null where it is reached straight. They must have no script. */
export function proxyFor(address: URL, { http, https, exceptions }: ProxySettings): URL | null {
  const proxy = address.protocol === 'http:' ? http : https;
  return proxy && !exceptions.some((exception) => isMeant(exception, address)) ? new URL(proxy) : null;
}

const PORTS: Readonly<Record<string, string>> = { 'http:': '80', 'https:': '443' };

function isMeant(exception: string, { protocol, hostname, port }: URL): boolean {
  const host = hostname.replace(/^\[|\]$|\.$/g, '');
  if (exception === '<local>') return !/[.:]/.test(host);
  const [, network = '', length] = /^([\d.]+|[\da-f:]+)\/(\d+)$/i.exec(exception) ?? [];
  if (length) return liesIn(host, network, Number(length));
  const [, name = '', only] = /^(.*?[^:])(?::(\d+))?$/.exec(exception.replace(/^\w+:\/\//, '')) ?? [];
  if (only && only !== (port || PORTS[protocol])) return false;
  const pattern = name.replace(/^\[|\]$/g, '').replaceAll(/[^\w*]/g, '\\$&');
  return new RegExp(`^${pattern.replaceAll('*', '.*')}$`, 'i').test(host);
}

/** Takes networks cut short, such as 169.254/16. */
function liesIn(host: string, network: string, length: number): boolean {
  const family = isIP(host);
  if (!family || network.includes(':') !== (family === 6)) return false;
  const whole = family === 6 ? network : [...network.split('.'), '0', '0', '0'].slice(0, 4).join('.');
  if (!isIP(whole) || length > (family === 6 ? 128 : 32)) return false;
  const list = new BlockList();
  list.addSubnet(whole, length, family === 6 ? 'ipv6' : 'ipv4');
  return list.check(host, family === 6 ? 'ipv6' : 'ipv4');
}

export function environmentProxies(environment: NodeJS.ProcessEnv): ProxySettings {
  const setting = (name: string) => environment[name] || environment[name.toUpperCase()] || null;
  const other = setting('all_proxy');
  return {
    script: null,
    http: asAddress(setting('http_proxy') ?? other),
    https: asAddress(setting('https_proxy') ?? other),
    exceptions: (setting('no_proxy') ?? '').split(/[\s,]+/).flatMap(withNamesBelow),
  };
}

/** Here a name stands for all names below it, too. */
function withNamesBelow(entry: string): string[] {
  const name = entry.replace(/^\*?\./, '');
  const isName = /[a-z]/i.test(name) && !name.includes('::');
  return name === '' ? [] : isName ? [name, `*.${name}`] : [name];
}

/** From what `reg query` prints of the "Internet Settings". */
export function windowsProxies(printed: string): ProxySettings {
  const value = (name: string) =>
    new RegExp(`^\\s+${name}\\s+REG_\\w+\\s+(\\S.*?)\\s*$`, 'm').exec(printed)?.[1] ?? null;
  const script = value('AutoConfigURL');
  if (Number(value('ProxyEnable')) !== 1) return { ...NO_PROXY, script };
  // Either one for all, or "http=proxy:80;https=proxy:443;socks=proxy:1080".
  const entries = (value('ProxyServer') ?? '').split(/[;\s]+/).map((entry) => entry.split('='));
  const every = entries.find((entry) => entry.length === 1)?.[0];
  const socks = asAddress(named(entries, 'socks'), 'socks5');
  return {
    script,
    http: asAddress(named(entries, 'http') ?? every) ?? socks,
    https: asAddress(named(entries, 'https') ?? every) ?? socks,
    exceptions: (value('ProxyOverride') ?? '').split(/[;\s]+/).filter(Boolean),
  };
}

/** From what `scutil --proxy` prints. */
export function macosProxies(printed: string): ProxySettings {
  const values = [...printed.matchAll(/^\s*(\w+) : (\S+)\s*$/gm)].map(([, name = '', value = '']) => [name, value]);
  const server = (kind: string, scheme: string) =>
    named(values, `${kind}Enable`) === '1'
      ? asAddress(`${named(values, `${kind}Proxy`)}:${named(values, `${kind}Port`)}`, scheme)
      : null;
  const socks = server('SOCKS', 'socks5');
  return {
    script: named(values, 'ProxyAutoConfigEnable') === '1' ? (named(values, 'ProxyAutoConfigURLString') ?? null) : null,
    http: server('HTTP', 'http') ?? socks,
    https: server('HTTPS', 'http') ?? socks,
    exceptions: [
      ...values.flatMap(([name, value]) => (/^\d+$/.test(name ?? '') && value ? [value] : [])),
      ...(named(values, 'ExcludeSimpleHostnames') === '1' ? ['<local>'] : []),
    ],
  };
}

/** From what `gsettings list-recursively org.gnome.system.proxy` prints. */
export function gnomeProxies(printed: string): ProxySettings {
  const value = (key: string) =>
    new RegExp(`^org\\.gnome\\.system\\.proxy${key} (.*)$`, 'm').exec(printed)?.[1]?.replace(/^'(.*)'$/, '$1') ?? '';
  const mode = value(' mode');
  if (mode === 'auto') return { ...NO_PROXY, script: value(' autoconfig-url') || null };
  if (mode !== 'manual') return NO_PROXY;
  const server = (kind: string, scheme: string) => {
    const host = value(`\\.${kind} host`);
    return host ? asAddress(`${host}:${value(`\\.${kind} port`)}`, scheme) : null;
  };
  const socks = server('socks', 'socks5');
  return {
    script: null,
    http: server('http', 'http') ?? socks,
    https: server('https', 'http') ?? socks,
    exceptions: [...value(' ignore-hosts').matchAll(/'([^']+)'/g)].map(([, host = '']) => host),
  };
}

const named = (entries: readonly (readonly string[])[], name: string) =>
  entries.find(([each]) => each?.toLowerCase() === name.toLowerCase())?.[1];

/** Null also for what nobody could reach. */
function asAddress(proxy: string | null | undefined, scheme = 'http'): string | null {
  if (!proxy) return null;
  const address = proxy.includes('://') ? proxy : `${scheme}://${proxy}`;
  return URL.canParse(address) ? address : null;
}
