import { lookup } from 'node:dns/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { environmentProxies, proxyFor } from '../../../platform/system/proxy-settings.ts';
import { placeOfHost } from '../../../shared/host-place.ts';
import type { AddressReach } from '../../../shared/permission-labels.ts';

const LOOKUP_TIMEOUT_MS = 3000;

interface AddressKnowledge {
  /** Every address of a name. */
  readonly addressesOf?: (name: string) => Promise<readonly string[]>;
  readonly environment?: NodeJS.ProcessEnv;
  readonly timeoutMs?: number;
}

const systemAddresses = async (name: string) => (await lookup(name, { all: true })).map(({ address }) => address);

/** Whether the agent may ask for an address of the internet: nothing that leads into this computer. Never fails. */
export async function addressReach(
  address: string | null,
  { addressesOf = systemAddresses, environment = process.env, timeoutMs = LOOKUP_TIMEOUT_MS }: AddressKnowledge = {},
): Promise<AddressReach> {
  const url = address !== null && URL.canParse(address) ? new URL(address) : null;
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return 'closed';
  const place = placeOfHost(url.hostname);
  if (place !== null) return place === 'network' ? 'open' : 'closed';
  const found = await Promise.race([addressesOf(url.hostname).catch(() => []), pause(timeoutMs, [], { ref: false })]);
  if (found.some((each) => placeOfHost(each) !== 'network')) return 'closed';
  // A proxy looks names up itself.
  return found.length > 0 || proxyFor(url, environmentProxies(environment)) ? 'open' : 'unknown';
}
