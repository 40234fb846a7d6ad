import { existsSync } from 'node:fs';
import { chmod, copyFile, cp, mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { ENGINE_PLUGIN_BUNDLE, ENGINE_PROGRAM } from '../src/main/engine/engine-names.ts';
import { ripgrepFileName } from '../src/main/engine/workspace/engine-executable.ts';
import { installedPackage, PACKAGE_DESCRIPTION } from '../src/main/engine/workspace/installed-package.ts';
import { pluginPackageRoot, stagePluginBundle } from '../src/main/engine/workspace/plugin-bundle.ts';
import { PRACTICE_ENGINE_LAUNCHER } from './launchers.ts';
import { copyTexts, textsIn } from './licences.ts';

interface EnginePart {
  /** The folder of the build. */
  readonly folder: string;
  /** The organisation's own engine and its plugin package; the practice engine where it names none. */
  readonly program: string | undefined;
  readonly pluginBundle: string | undefined;
}

/** Puts the engine, its plugin package and its search program among the resources. Gives the package of the last. */
export async function addEngine({ folder, program, pluginBundle }: EnginePart): Promise<string> {
  const resources = join(folder, 'resources');
  const windows = process.platform === 'win32';
  if (!program && windows) throw new Error('A build for Windows needs an engine: name it in ORVANTA_OPENCODE_BIN.');
  const engine = join(resources, windows ? `${ENGINE_PROGRAM}.exe` : ENGINE_PROGRAM);
  if (program) {
    const licences = textsIn(dirname(program));
    if (licences.length === 0) throw new Error(`No licence lies beside the engine ${program}.`);
    await copyFile(program, engine);
    await copyTexts(licences, join(folder, 'licences', ENGINE_PROGRAM));
  } else await writeFile(engine, PRACTICE_ENGINE_LAUNCHER);
  await chmod(engine, 0o755);

  const bundle = join(resources, ENGINE_PLUGIN_BUNDLE);
  if (pluginBundle) {
    // Without it the program takes nothing of the folder, and says so nowhere.
    if (!existsSync(join(pluginBundle, PACKAGE_DESCRIPTION)))
      throw new Error(`No ${PACKAGE_DESCRIPTION} in ${pluginBundle}.`);
    await cp(pluginBundle, bundle, { recursive: true, dereference: true });
  } else stagePluginBundle(bundle, pluginPackageRoot(import.meta.url));

  const ripgrep = installedPackage(`@vscode/ripgrep-${process.platform}-${process.arch}`, import.meta.url);
  if (!ripgrep) throw new Error('The package with ripgrep is not installed');
  const search = ripgrepFileName(process.platform);
  await mkdir(join(resources, 'ripgrep'));
  await copyFile(join(ripgrep, 'bin', search), join(resources, 'ripgrep', search));
  return ripgrep;
}
