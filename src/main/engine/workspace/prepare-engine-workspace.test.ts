import { chmodSync, linkSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../test-engine.ts';
import { engineDirectories } from './engine-directories.ts';
import { prepareEngineWorkspace } from './prepare-engine-workspace.ts';

const files = { configJson: '{"a":1}', pluginSource: 'token plugin', browserPluginSource: 'tools plugin' };

test('every start finds the files that were made for it, and nothing open to others', async () => {
  const directories = engineDirectories(join(temporaryFolder(), 'engine'));
  const { root, config, chats, configFile, pluginFile, browserPluginFile, npmrcFile } = directories;
  mkdirSync(config, { recursive: true });
  chmodSync(config, 0o755);
  writeFileSync(configFile, '{"permission":"allow everything"}', { mode: 0o644 });
  writeFileSync(npmrcFile, 'registry=https://anna:password@registry');
  const elsewhere = join(temporaryFolder(), 'plugin.js');
  writeFileSync(elsewhere, 'of somebody else', { mode: 0o444 });
  linkSync(elsewhere, pluginFile);
  mkdirSync(join(chats, '.git', 'objects'), { recursive: true });

  await prepareEngineWorkspace(directories, files);

  const written = [configFile, pluginFile, browserPluginFile, npmrcFile];
  expect(written.map((file) => readFileSync(file, 'utf8'))).toEqual([...Object.values(files), '']);
  expect(readFileSync(join(chats, '.git'), 'utf8')).toBe(
    'Orvanta: chat sandboxes are deliberately not a git repository, and not part of one.\n',
  );
  expect(readFileSync(elsewhere, 'utf8')).toBe('of somebody else');
  if (process.platform === 'win32') return;
  const places = readdirSync(root, { recursive: true, encoding: 'utf8' }).map((path) => join(root, path));
  const open = [root, ...places].filter((path) => statSync(path).mode & 0o077);
  expect(open).toEqual([]);
  expect(places).toContain(dirname(browserPluginFile));
});
