import { rmSync } from 'node:fs';
import { chmod, copyFile, cp, mkdir, mkdtemp, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import manifest from '../package.json' with { type: 'json' };
import { driverLibrary } from '../src/main/office/addins/office-addins.ts';
import { parseServerAddress } from '../src/shared/server-address.ts';
import { packArchive } from './archive.ts';
import { buildProgram } from './build-program.ts';
import { packForDebian } from './debian-package.ts';
import { drawIcons } from './draw-icons.ts';
import { addEngine } from './engine-part.ts';
import { programLauncher } from './launchers.ts';
import { copyLicences, packageOf } from './licences.ts';
import { nodePackage } from './node-package.ts';

const root = resolve(import.meta.dirname, '..');
const packages = join(root, 'node_modules');
/** The bundler doesn't tell what a stylesheet has imported. */
const STYLES = join(packages, 'tailwindcss');
const { platform, arch, env } = process;
const windows = platform === 'win32';

/**
 * Makes the program for people who have no Node, for the system that this runs on. Gives the paths of all that can be
 * handed to them.
 */
export async function makePackage(into: string): Promise<readonly string[]> {
  await mkdir(into, { recursive: true });
  // Whoever finds a build under its own name finds a whole one.
  const unfinished = await mkdtemp(join(into, '.unfinished-'));
  process.once('exit', () => rmSync(unfinished, { recursive: true, force: true }));
  const made: string[] = [];
  for (const path of await makeIn(unfinished)) {
    const place = join(into, basename(path));
    await rm(place, { recursive: true, force: true });
    await rename(path, place);
    made.push(place);
  }
  return made;
}

/** What an organisation puts in comes from the environment; an empty variable counts as unset. */
async function makeIn(place: string): Promise<readonly string[]> {
  const { ORVANTA_OPENCODE_BIN: engine, ORVANTA_OPENCODE_PLUGIN_BUNDLE: pluginBundle } = env;
  const serverUrl = env.ORVANTA_DEFAULT_SERVER_URL && parseServerAddress(env.ORVANTA_DEFAULT_SERVER_URL).origin;
  // Debian takes what follows a tilde for older: a real engine comes as an update.
  const version = engine ? manifest.version : `${manifest.version}~practice`;
  const folder = join(place, `Orvanta-${version}-${platform}-${arch}`);
  await mkdir(join(folder, 'resources'), { recursive: true });

  const [bundled, node, ripgrep, icons] = await Promise.all([
    buildProgram({
      folder,
      serverUrl: serverUrl ?? '',
      engineFolder: engine ? null : join(folder, 'resources/practice-engine'),
    }),
    nodePackage(`${platform}-${arch}`, join(root, 'packages')),
    addEngine({ folder, program: engine, pluginBundle }),
    platform === 'linux' ? drawIcons(join(root, 'src/renderer/icon.svg')) : null,
    addOfficeDrivers(join(folder, 'resources')),
  ]);
  const keyring = await addProgram(folder, node);
  await copyLicences(
    [...bundled].flatMap((file) => packageOf(file) ?? []).concat(keyring, node, ripgrep, STYLES),
    folder,
  );
  const packed = [packArchive(folder), ...(icons ? [packForDebian({ folder, version, icons })] : [])];
  return [folder, ...(await Promise.all(packed))];
}

/** What lies beside the build of the program itself. Gives the packages that stay packages. */
async function addProgram(folder: string, node: string): Promise<readonly string[]> {
  const launcher = join(folder, windows ? 'orvanta.cmd' : 'orvanta');
  await writeFile(launcher, programLauncher(platform));
  await chmod(launcher, 0o755);
  const executable = windows ? 'node.exe' : 'node';
  await copyFile(join(node, 'bin', executable), join(folder, executable));
  await writeFile(join(folder, 'package.json'), '{ "type": "module" }\n');
  await copyFile(join(root, 'scripts/authorities.mjs'), join(folder, 'dist/authorities.mjs'));
  for (const name of ['agent', 'release-notes', 'icon.png']) {
    await cp(join(root, 'resources', name), join(folder, 'resources', name), { recursive: true });
  }
  const scope = '@napi-rs';
  await cp(join(packages, scope), join(folder, 'node_modules', scope), { recursive: true });
  return (await readdir(join(packages, scope))).map((name) => join(packages, scope, name));
}

/** An organisation that has add-ins for Office names their libraries, as for a development build. */
async function addOfficeDrivers(resources: string): Promise<void> {
  for (const program of ['word', 'excel', 'powerpoint'] as const) {
    const { path, override } = driverLibrary(program);
    const named = env[override];
    if (!windows || !named) continue;
    const library = join(resources, path);
    await cp(dirname(named), dirname(library), { recursive: true });
    await copyFile(named, library);
  }
}
