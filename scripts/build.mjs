import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const SOURCES = ['src', 'stand-ins', 'resources/agent', 'build', 'vite.config.ts', 'package.json', 'package-lock.json'];
const BUILT = [
  'main/main.js',
  'renderer/index.html',
  'export/viewer.js',
  'stand-ins/box.js',
  'stand-ins/engine.js',
  'stand-ins/office.js',
].map((file) => join(root, 'dist', file));

/** @param {string} path */
const changedMs = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** @param {string} source */
function newestMs(source) {
  const path = join(root, source);
  if (!statSync(path).isDirectory()) return changedMs(path);
  const files = readdirSync(path, { recursive: true, encoding: 'utf8', withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.|\.tsbuildinfo$/.test(entry.name))
    .map((entry) => changedMs(join(entry.parentPath, entry.name)));
  return Math.max(0, ...files);
}

/** A program that runs from `dist` keeps its files as long as no source has changed. */
export async function buildWhatChanged() {
  if (Math.max(...SOURCES.map(newestMs)) <= Math.min(...BUILT.map(changedMs))) return;
  const started = new Date();
  const vite = join(root, 'node_modules/vite/bin/vite.js');
  // Started by tests, it would take React's slower development form, and keep it for people.
  const env = { ...process.env, NODE_ENV: 'production' };
  const [code] = await once(
    spawn(process.execPath, [vite, 'build', '--logLevel', 'warn'], { cwd: root, env, stdio: ['ignore', 2, 2] }),
    'exit',
  );
  if (code !== 0) {
    console.error('Orvanta could not be built.');
    process.exit(1);
  }
  // A file saved during the build is newer than it.
  for (const file of BUILT) utimesSync(file, started, started);
}
