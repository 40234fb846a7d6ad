import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { createTestLog } from '../../server/test-log.ts';
import { temporaryFolder } from '../test-engine.ts';
import { pluginPackageRoot, provisionEnginePlugin, stagePluginBundle } from './plugin-bundle.ts';

const COPIED = 'Pre-seeded the engine plugin package from the bundle';

function writeTree(root: string, files: Readonly<Record<string, string>>): void {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
  }
}

function makeBundle() {
  const [bundle, config] = [temporaryFolder(), temporaryFolder()];
  writeTree(bundle, {
    'package.json': '{"dependencies":{}}',
    'node_modules/zod/package.json': '{"version":"1"}',
    'node_modules/@engine/plugin/package.json': '{"version":"1"}',
    'node_modules/@engine/nameless/plugin.js': '',
  });
  const { logger, lines } = createTestLog();
  const target = join(config, 'opencode');
  const start = async (path: string | undefined = bundle) => {
    const before = lines.length;
    await provisionEnginePlugin(config, path, logger);
    return lines.slice(before);
  };
  return { bundle, target, start };
}

test('a plugin in the engine’s folder finds the installed package and what that needs', async () => {
  const [bundle, config] = [temporaryFolder(), temporaryFolder()];
  const version = stagePluginBundle(bundle, pluginPackageRoot(import.meta.url));
  expect(JSON.parse(readFileSync(join(bundle, 'package.json'), 'utf8'))).toEqual({
    dependencies: { '@opencode-ai/plugin': version },
  });
  const { logger, lines } = createTestLog();
  await provisionEnginePlugin(config, bundle, logger);
  expect(lines).toEqual([COPIED]);

  const plugin = join(config, 'opencode', 'plugin.mjs');
  writeFileSync(
    plugin,
    `import { tool } from '@opencode-ai/plugin';
    export const read = tool.schema.object({ path: tool.schema.string() }).parse({ path: 'a' });`,
  );
  expect((await import(pathToFileURL(plugin).href)).read).toEqual({ path: 'a' });
});

test('a bundle holds the files behind links, and nothing that was only lying there', () => {
  const [folder, bundle] = [temporaryFolder(), temporaryFolder()];
  writeTree(folder, {
    'shared/text.js': 'shared',
    'plugin/package.json': '{"version":"2.0.0"}',
    'plugin/tsconfig.tsbuildinfo': '{}',
    'plugin/plugin.d.ts': '',
    'plugin/node_modules/other/package.json': '{}',
  });
  symlinkSync(join(folder, 'shared'), join(folder, 'plugin', 'shared'));
  writeTree(bundle, { 'node_modules/old/package.json': '{}' });

  expect(() => stagePluginBundle(bundle, join(folder, 'plugin'))).toThrow('zod is not installed');
  writeTree(folder, { 'node_modules/zod/package.json': '{}' });
  expect(stagePluginBundle(bundle, join(folder, 'plugin'))).toBe('2.0.0');
  rmSync(join(folder, 'shared'), { recursive: true });
  const packages = join(bundle, 'node_modules');
  expect(readdirSync(packages).sort()).toEqual(['@opencode-ai', 'zod']);
  expect(readdirSync(join(packages, '@opencode-ai/plugin')).sort()).toEqual(['package.json', 'shared']);
  expect(readFileSync(join(packages, '@opencode-ai/plugin/shared/text.js'), 'utf8')).toBe('shared');
});

test('a plugin package that is not installed is named', () => {
  const folder = temporaryFolder();
  writeTree(folder, { 'package.json': '{}' });
  const program = pathToFileURL(join(folder, 'dist/main/main.js')).href;
  expect(() => pluginPackageRoot(program)).toThrow(`@opencode-ai/plugin is not installed in ${folder}`);
});

test('the package is copied again only when it changed or the copy is not whole', async () => {
  const { bundle, target, start } = makeBundle();
  const marker = join(target, '.orvanta-plugin-bundle');
  expect(await Promise.all([start(), start()])).toEqual([[COPIED], [COPIED]]);
  expect(await start()).toEqual([]);
  writeFileSync(marker, `${readFileSync(marker, 'utf8')}\n`);
  expect(await start()).toEqual([]);

  writeTree(bundle, { 'node_modules/@engine/plugin/package.json': '{"version":"2"}' });
  const ofInterruptedCopies = ['node_modules.next/left/package.json', 'node_modules.old/left/package.json'];
  writeTree(
    target,
    Object.fromEntries([...ofInterruptedCopies, 'node_modules/old/package.json'].map((path) => [path, ''])),
  );
  expect(await start()).toEqual([COPIED]);
  expect(readdirSync(join(target, 'node_modules')).sort()).toEqual(['@engine', 'zod']);
  expect(readdirSync(target).filter((name) => name.startsWith('node_modules.'))).toEqual([]);

  for (const lost of ['node_modules', 'node_modules/zod', 'node_modules/zod/package.json']) {
    rmSync(join(target, lost), { recursive: true });
    expect(await start()).toEqual([COPIED]);
  }
  rmSync(join(bundle, 'node_modules/@engine/nameless'), { recursive: true });
  expect(await start()).toEqual([COPIED]);
});

test('what was copied from a read-only bundle can be replaced', async () => {
  const { bundle, target, start } = makeBundle();
  const folder = join(bundle, 'node_modules/zod');
  symlinkSync('zod', join(bundle, 'node_modules/linked'));
  chmodSync(folder, 0o555);
  await start();
  chmodSync(folder, 0o755);
  expect(readdirSync(join(target, 'node_modules/linked'))).toEqual(['package.json']);
  expect(statSync(join(target, 'node_modules/zod')).mode & 0o200).toBe(0o200);
});

test('without a usable bundle the engine starts all the same, with what it had', async () => {
  const { bundle, target, start } = makeBundle();
  expect(await start('')).toEqual([]);
  expect(existsSync(target)).toBe(false);

  await start();
  rmSync(join(bundle, 'node_modules'), { recursive: true });
  expect(await start()).toEqual([expect.stringMatching(/^Could not pre-seed the engine plugin package: ENOENT/)]);
  expect(readdirSync(join(target, 'node_modules')).sort()).toEqual(['@engine', 'zod']);
});
