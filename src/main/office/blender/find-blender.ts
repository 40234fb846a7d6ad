import { lstat, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createWindowsRegistry, type WindowsRegistry } from '../windows/windows-registry.ts';

const EXECUTABLE = 'blender.exe';

export interface FoundBlender {
  readonly path: string;
  /** Changes with every update of the program. */
  readonly modifiedMs: number;
}

/** Null where no program lies. */
export async function blenderAt(path: string): Promise<FoundBlender | null> {
  // What comes from the Microsoft Store can be started, but not opened, so the system tells of the link alone.
  const found = await stat(path)
    .catch(() => lstat(path))
    .catch(() => null);
  return found && !found.isDirectory() ? { path, modifiedMs: found.mtimeMs } : null;
}

interface FindBlenderDeps {
  readonly env?: NodeJS.ProcessEnv;
  readonly registry?: Pick<WindowsRegistry, 'read'>;
}

/** Looks for Blender where it is usually installed, the newest first. */
export async function findBlender(deps: FindBlenderDeps = {}): Promise<FoundBlender | null> {
  const { env = process.env, registry = createWindowsRegistry() } = deps;
  const places = [() => installedVersions(env), () => openerOfScenes(registry), async () => storeLauncher(env)];
  for (const paths of places) {
    for (const path of await paths()) {
      const found = await blenderAt(path);
      if (found) return found;
    }
  }
  return null;
}

async function installedVersions(env: NodeJS.ProcessEnv): Promise<readonly string[]> {
  const roots = new Set([env.ProgramW6432, env.ProgramFiles, env['ProgramFiles(x86)']].filter((root) => !!root));
  const installs = await Promise.all(Array.from(roots, (root) => versionsIn(join(root!, 'Blender Foundation'))));
  return installs
    .flat()
    .sort((a, b) => b.rank - a.rank)
    .map(({ path }) => path);
}

async function versionsIn(folder: string) {
  const names = await readdir(folder).catch(() => []);
  return names.flatMap((name) => {
    const [, major, minor] = /^Blender (\d+)\.(\d+)$/.exec(name) ?? [];
    return major ? { rank: Number(major) * 1000 + Number(minor), path: join(folder, name, EXECUTABLE) } : [];
  });
}

/** The program that opens a .blend file; its starter lies beside it. */
async function openerOfScenes(registry: Pick<WindowsRegistry, 'read'>): Promise<readonly string[]> {
  const kind = await registry.read('HKCR\\.blend').catch(() => null);
  const command = kind && (await registry.read(`HKCR\\${kind}\\shell\\open\\command`).catch(() => null));
  const [, quoted, bare] = /^\s*(?:"([^"]+)"|(.+?\.exe)(?=\s|$))/i.exec(String(command ?? '')) ?? [];
  const opener = quoted ?? bare;
  return opener ? [opener.replace(/[^\\/]+$/, EXECUTABLE)] : [];
}

function storeLauncher({ LOCALAPPDATA: localData }: NodeJS.ProcessEnv): readonly string[] {
  return localData ? [join(localData, 'Microsoft', 'WindowsApps', 'blender-launcher.exe')] : [];
}
