import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';

/** Each part takes this process some time, in which nobody is answered. */
const PAUSE_MS = 500;

/** An update takes the program's files away while it runs: what it would import only later, it has by then. */
export async function importLateParts(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    await pause(PAUSE_MS, undefined, { ref: false });
    if (name.endsWith('.js')) await import(/* @vite-ignore */ pathToFileURL(join(folder, name)).href);
  }
}
