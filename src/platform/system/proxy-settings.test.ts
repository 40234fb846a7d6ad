/*
 * Checks that four ways of writing down the same proxy settings lead to the same decisions. Each
 * sample goes through its own reader, and proxyFor then answers for a handful of addresses. A
 * second group covers settings that name a script instead.
 */
import { expect, test } from 'vitest';
import {
  environmentProxies,
  gnomeProxies,
  macosProxies,
  type ProxySettings,
  proxyFor,
  windowsProxies,
} from './proxy-settings.ts';

const WINDOWS = `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings
    User Agent    REG_SZ    Mozilla/4.0 (compatible; MSIE 8.0; Win32)
    ProxyEnable    REG_DWORD    0x1
    ProxyServer    REG_SZ    http=proxy.office:80;https=proxy.office:443
    ProxyOverride    REG_SZ    *.near.test;10.*;<local>

HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings\\Zones
`;
const MACOS = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.near.test
    1 : 10.0/16
  }
  ExcludeSimpleHostnames : 1
  HTTPEnable : 1
  HTTPPort : 80
  HTTPProxy : proxy.office
  HTTPSEnable : 1
  HTTPSPort : 443
  HTTPSProxy : proxy.office
  SOCKSEnable : 0
}`;
/**
 * Single names are listed one by one here, as "wiki" is, while the Windows and macOS samples cover
 * them with one switch for names without a dot.
 */
const GNOME = `org.gnome.system.proxy autoconfig-url ''
org.gnome.system.proxy ignore-hosts ['localhost', '*.near.test', '10.0.0.0/16', 'wiki']
org.gnome.system.proxy mode 'manual'
org.gnome.system.proxy.http host 'proxy.office'
org.gnome.system.proxy.http port 80
org.gnome.system.proxy.https host 'proxy.office'
org.gnome.system.proxy.https port 443
org.gnome.system.proxy.socks host ''`;
/**
 * One name is in small letters and the others in capitals, so both spellings are tried.
 */
const ENVIRONMENT = {
  http_proxy: 'proxy.office:80',
  HTTPS_PROXY: 'http://proxy.office:443/',
  NO_PROXY: '.near.test, wiki,10.0.0.0/16',
};

test.each<[system: string, settings: ProxySettings]>([
  ['Windows', windowsProxies(WINDOWS)],
  ['macOS', macosProxies(MACOS)],
  ['GNOME', gnomeProxies(GNOME)],
  ['the environment', environmentProxies(ENVIRONMENT)],
])('what %s says of proxies is kept', (_, settings) => {
  const wayTo = (address: string) => proxyFor(new URL(address), settings)?.href ?? null;
  // URL drops port 80 from an http address, so "proxy.office:80" comes back without it; 443 is not
  // the default for http and stays.
  expect(wayTo('http://far.test/')).toBe('http://proxy.office/');
  expect(wayTo('https://far.test/')).toBe('http://proxy.office:443/');
  // Ends with "near.test" but has no dot before it, so the exception must not match.
  expect(wayTo('https://notnear.test/')).toBe('http://proxy.office:443/');
  expect(wayTo('http://10.1.2.3/') === null).toBe(settings.exceptions.includes('10.*'));
  for (const near of ['https://www.near.test/', 'http://10.0.0.7/', 'http://wiki/'])
    expect(wayTo(near), near).toBe(null);
});

const script = 'http://proxy.office/proxy.pac';

// The script has to be the only thing set. On Windows it counts even though ProxyEnable is 0.
test.each<[system: string, settings: ProxySettings]>([
  ['Windows', windowsProxies(`    ProxyEnable    REG_DWORD    0x0\r\n    AutoConfigURL    REG_SZ    ${script}\r\n`)],
  ['macOS', macosProxies(`  ProxyAutoConfigEnable : 1\n  ProxyAutoConfigURLString : ${script}\n`)],
  ['GNOME', gnomeProxies(`org.gnome.system.proxy mode 'auto'\norg.gnome.system.proxy autoconfig-url '${script}'\n`)],
])('%s names a script', (_, settings) => {
  expect(settings).toEqual({ script, http: null, https: null, exceptions: [] });
});
