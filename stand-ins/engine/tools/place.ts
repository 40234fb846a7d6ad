import { readlink, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import type { ToolCall } from './engine-tool.ts';

const MAX_LINK_HOPS = 40;

/** Where a path that the model named really leads, and how the conversation calls it. */
export interface Place {
  /** Without links, so that what was allowed is what is opened. */
  readonly path: string;
  /** Within the conversation's folder when it lies there. */
  readonly name: string;
}

/** Asks for whatever lies outside the conversation's folder, then for the tool's own permission. */
export async function enter(call: ToolCall, permission: string, spelled: string): Promise<Place> {
  const { directory } = call;
  // In the model's paths "~" is the person's home, not the engine's.
  const named = resolve(directory, spelled.replace(/^~(?=$|[\\/])/, homedir()));
  const [home, path] = [await followLinks(directory), await followLinks(named)];
  const metadata = { filepath: named, directory };
  if (!isWithin(home, path)) {
    const isFolder = (await stat(path).catch(() => null))?.isDirectory();
    const surroundings = [asPattern(join(isFolder ? path : dirname(path), '*'))];
    await call.ask({ permission: 'external_directory', patterns: surroundings, always: surroundings, metadata });
  }
  // By both names: a link hides no file that a rule speaks of.
  const patterns = [...new Set([relative(directory, named), relative(home, path)].map(asPattern))];
  await call.ask({ permission, patterns, always: patterns, metadata });
  return { path, name: isWithin(home, path) ? relative(home, path) || '.' : path };
}

function isWithin(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

const asPattern = (path: string) => (path || '.').replaceAll(sep, '/');

/** Works for a path that isn't there yet too, also behind a link that leads nowhere yet. */
async function followLinks(path: string, hops = 0): Promise<string> {
  try {
    return await realpath(path);
  } catch {
    const folder = dirname(path);
    if (folder === path) return path;
    const place = join(await followLinks(folder, hops), basename(path));
    const target = await readlink(place).catch(() => null);
    if (target === null) return place;
    if (hops === MAX_LINK_HOPS) throw new Error(`${path} is a link that leads in circles. Use another path.`);
    return followLinks(resolve(dirname(place), target), hops + 1);
  }
}
