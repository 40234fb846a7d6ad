import { realpath } from 'node:fs/promises';
import { relative, resolve, sep } from 'node:path';

/** Seen from the data folder: itself, its engine and accounts, one account and that account's engine. */
const ENGINE_WORKINGS = /^(?:engine|accounts(?:\/[^/]+(?:\/engine)?)?)?$/;

/** Whether the engine works in this very folder, so that no chat may work there and nobody is sent there. */
export async function isEngineWorkings(dataFolder: string, path: string, platform: NodeJS.Platform): Promise<boolean> {
  const [root, target] = await Promise.all([dataFolder, path].map((folder) => settledPath(folder, platform)));
  return ENGINE_WORKINGS.test(relative(root!, target!).split(sep).join('/'));
}

/** One spelling a place; what doesn't exist keeps its own. */
async function settledPath(path: string, platform: NodeJS.Platform): Promise<string> {
  const real = await realpath(path).catch(() => resolve(path));
  return platform === 'win32' || platform === 'darwin' ? real.toLowerCase() : real;
}
