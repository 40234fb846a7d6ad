import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { System } from '../system/system.ts';

/** Hands things to the system's own programs. Failures are told by a rejected promise. */
export interface Opener {
  openAddress(address: string): Promise<void>;
  openFile(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
}

/** Other kinds can start programs with arguments of the sender's choice. */
const OPENED_KINDS = ['http:', 'https:', 'mailto:'];

export function createOpener({ system }: { system: Pick<System, 'open' | 'showFolder' | 'showInFolder'> }): Opener {
  return {
    async openAddress(address) {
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
      await stat(file);
      await system.showInFolder(file);
    },
  };
}
