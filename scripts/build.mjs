import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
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

const isBuilt = () => Math.max(...SOURCES.map(newestMs)) <= Math.min(...BUILT.map(changedMs));

/** Names the process that builds: each build empties the folders that another would write to. */
const LOCK = join(root, 'dist/building');
/** After a kill, another process may have got the number. */
const LONGEST_BUILD_MS = 300_000;

async function takeLock() {
  mkdirSync(join(root, 'dist'), { recursive: true });
  for (let said = false; ; await pause(200)) {
    try {
      return writeFileSync(LOCK, String(process.pid), { flag: 'wx' });
    } catch (error) {
      if (!(error instanceof Error && 'code' in error && error.code === 'EEXIST')) throw error;
    }
    if (!isHeld()) rmSync(LOCK, { force: true });
    else if (!said) {
      console.error('Another command is building Orvanta: this one waits for it.');
      said = true;
    }
  }
}

function isHeld() {
  try {
    process.kill(Number(readFileSync(LOCK, 'utf8')), 0);
    return Date.now() - changedMs(LOCK) < LONGEST_BUILD_MS;
  } catch {
    return false;
  }
}

/** A program that runs from `dist` keeps its files as long as no source has changed. */
export async function buildWhatChanged() {
  if (!existsSync(LOCK) && isBuilt()) return;
  await takeLock();
  const succeeded = isBuilt() || (await build());
  rmSync(LOCK, { force: true });
  if (succeeded) return;
  console.error('Orvanta could not be built.');
  process.exit(1);
}

async function build() {
  const started = new Date();
  const vite = join(root, 'node_modules/vite/bin/vite.js');
  // Started by tests, it would take React's slower development form, and keep it for people.
  const env = { ...process.env, NODE_ENV: 'production' };
  const [code] = await once(
    spawn(process.execPath, [vite, 'build', '--logLevel', 'warn'], { cwd: root, env, stdio: ['ignore', 2, 2] }),
    'exit',
  );
  // A file saved during the build is newer than it.
  if (code === 0) for (const file of BUILT) utimesSync(file, started, started);
  return code === 0;
}
