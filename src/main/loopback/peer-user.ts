import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** For each connection of this machine: its two ends, and whose it is. */
const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];
const LINE = /^\s*\d+: [\dA-F]+:([\dA-F]{4}) [\dA-F]+:([\dA-F]{4}) \S+ \S+ \S+ \S+ +(\d+) /gm;

/** Whether another user of this machine is at the other end. Only Linux tells. */
export async function isAnothersPeer({ remotePort, localPort }: Socket): Promise<boolean> {
  const tables = await Promise.all(TABLES.map((path) => readFile(path, 'latin1').catch(() => '')));
  if (tables.every((table) => table === '')) return false;
  const owners = [...tables.join('\n').matchAll(LINE)].flatMap(([, from = '', to = '', user]) =>
    Number.parseInt(from, 16) === remotePort && Number.parseInt(to, 16) === localPort ? Number(user) : [],
  );
  // Whoever has hung up already stands there no more, or as nobody's.
  return !owners.includes(process.getuid?.() ?? -1);
}
