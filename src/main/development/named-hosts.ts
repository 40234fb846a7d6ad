import { type LookUp, lookUpBySystem } from '../../platform/web/network/names.ts';

/** Takes hosts as "site.test=10.9.9.9 other.test=10.9.9.9"; the system is asked for all others. */
export function namedHosts(hosts: string): LookUp {
  const known = new Map(hosts.split(' ').map((entry) => entry.split('=') as [string, string]));
  return async (name) => {
    const address = known.get(name);
    return address ? [address] : lookUpBySystem(name);
  };
}
