import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { cp, mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';

/** Texts that packages should bring and don't. */
const KNOWN = join(import.meta.dirname, 'licences');
const TEXTS = /^(?:un)?licen[cs]e|^copy(?:ing|right)|^notice|^third.?party/i;

/** The package that a file belongs to; null for a file of our own. */
export const packageOf = (file: string): string | null =>
  /^.*node_modules[/\\](?:@[^/\\]+[/\\])?[^/\\]+/.exec(file)?.[0] ?? null;

/** Puts the licences of packages, by their folders, into a build. Fails where a package has none. */
export async function copyLicences(packages: Iterable<string>, build: string): Promise<void> {
  const silent: string[] = [];
  for (const folder of new Set(packages)) {
    const { name, version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as Record<string, string>;
    // A package with a program has the system in its name.
    const known = join(KNOWN, name!.replace(/(?:-bin)?-(?:linux|darwin|win32|win)-.*/, ''));
    const texts = [...textsIn(known, /./), ...textsIn(folder)];
    if (texts.length === 0) silent.push(`${name} ${version}`);
    await copyTexts(texts, join(build, 'licences', `${name!.replace('/', '+')} ${version}`));
  }
  if (silent.length === 0) return;
  throw new Error(`No licence is known of ${silent.join(', ')}. Put its text under packaging/licences.`);
}

/** The licences that lie in a folder, by name. */
export function textsIn(folder: string, names = TEXTS): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((name) => names.test(name) && name !== 'node_modules')
    .map((name) => join(folder, name));
}

export async function copyTexts(texts: readonly string[], into: string): Promise<void> {
  await mkdir(into, { recursive: true });
  for (const text of texts) await cp(text, join(into, basename(text)), { recursive: true });
}
