// Brings this machine to what package-lock.json and the program need. Plain Node: it runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { findChromium } from '../src/platform/find-chromium.mjs';

/** @param {string} path */
const changed = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
/** @param {string} command @param {string[]} args */
const run = (command, ...args) => {
  console.log(`> ${command} ${args.join(' ')}`);
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' });
  if (status !== 0) {
    console.error(`Set-up stopped: "${command} ${args[0]}" failed.`);
    process.exit(status ?? 1);
  }
};

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
if (changed('package-lock.json') > changed('node_modules/.package-lock.json')) {
  run('npm', 'ci', '--no-audit', '--no-fund');
}
if (!findChromium()) {
  if (process.getuid?.() === 0 && spawnSync('apt-get', ['--version']).status === 0) {
    run('apt-get', 'update', '-qq');
    run('apt-get', 'install', '-y', '-qq', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=300', 'chromium');
  } else {
    console.error('Chromium is missing. Install it (Debian: sudo apt install chromium) or set CHROMIUM to its path.');
    process.exit(1);
  }
}
