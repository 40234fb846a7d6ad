/*
 * Lists the host name and the addresses of the network interfaces, and keeps that list for a
 * minute before the system is asked again.
 */
import { hostname, networkInterfaces } from 'node:os';

const HOST_NAMES_FRESH_MS = 60_000;

/** Every name and address by which this machine may be called. */
function machineHostNames(): readonly string[] {
  const addresses = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  return [hostname(), ...addresses.map(({ address }) => address)];
}

export function cachedHostNames(read = machineHostNames, now = () => performance.now()): () => readonly string[] {
  let names: readonly string[] = [];
  // Makes the first call read, whatever the clock says.
  let readAt = Number.NEGATIVE_INFINITY;
  return () => {
    if (now() - readAt >= HOST_NAMES_FRESH_MS) {
      names = read();
      readAt = now();
    }
    return names;
  };
}
