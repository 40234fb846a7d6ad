/*
 * Checks addresses and paths before it hands them to the system: an address must parse and be of a
 * listed kind, a path must exist. A failed check rejects the returned promise.
 */
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { System } from '../system/system.ts';
import type { Opener } from './opener.ts';

/** Other kinds can start programs with arguments of the sender's choice. */
const OPENED_KINDS = ['http:', 'https:', 'mailto:'];

export function createOpener({ system }: { system: Pick<System, 'open' | 'showFolder' | 'showInFolder'> }): Opener {
  return {
    async openAddress(address) {
      // The parser throws on text that is no absolute URL, and gives the protocol in lower case
      // with its colon, as the list has it.
      const { protocol, href } = new URL(address);
      if (!OPENED_KINDS.includes(protocol)) throw new Error(`Addresses of the kind "${protocol}" are not opened`);
      await system.open(href);
    },
    async openFile(path) {
      const file = resolve(path);
      const isFolder = (await stat(file)).isDirectory();
      await (isFolder ? system.showFolder(file) : system.open(file));
    },
    async showInFolder(path) {
      const file = resolve(path);
      // The result isn't needed: the call rejects for a missing path before the system is asked.
      await stat(file);
      await system.showInFolder(file);
    },
  };
}
