// Brings this machine to what package-lock.json and the program need. Plain Node: it runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { findChromium } from '../src/platform/find-chromium.mjs';

/** @param {string} path */
const changed = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
/** @param {string} command @param {string[]} args */
const attempt = (command, ...args) => {
  console.log(`> ${command} ${args.join(' ')}`);
  return spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' }).status;
};
/** @param {string} command @param {string[]} args */
const run = (command, ...args) => {
  const status = attempt(command, ...args);
  if (status !== 0) {
    console.error(`Set-up stopped: "${command} ${args[0]}" failed.`);
    process.exit(status ?? 1);
  }
};
const canInstall = () => process.getuid?.() === 0 && spawnSync('apt-get', ['--version']).status === 0;
const INSTALL = ['install', '-y', '-qq', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=300'];

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
if (changed('package-lock.json') > changed('node_modules/.package-lock.json')) {
  run('npm', 'ci', '--no-audit', '--no-fund');
}
if (!findChromium()) {
  if (canInstall()) {
    run('apt-get', 'update', '-qq');
    run('apt-get', ...INSTALL, 'chromium');
  } else {
    console.error('Chromium is missing. Install it (Debian: sudo apt install chromium) or set CHROMIUM to its path.');
    process.exit(1);
  }
}

// The practice server's Python cells: everything else goes on without them.
const hasPandas = ['-I', '-c', 'import importlib.util, sys; sys.exit(importlib.util.find_spec("pandas") is None)'];
const hasPython = () =>
  spawnSync('bwrap', ['--version']).status === 0 && spawnSync('/usr/bin/python3', hasPandas).status === 0;
if (process.platform === 'linux' && !hasPython()) {
  const packages = ['bubblewrap', 'python3-pandas'];
  if (canInstall()) {
    attempt('apt-get', 'update', '-qq');
    attempt('apt-get', ...INSTALL, ...packages);
  }
  if (!hasPython()) {
    console.error(`The practice server can't run Python without them: sudo apt install ${packages.join(' ')}`);
  }
}
