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
  return spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' }).status === 0;
};
/** @param {string} command @param {string[]} args */
const succeeds = (command, ...args) => spawnSync(command, args).status === 0;

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
if (changed('package-lock.json') > changed('node_modules/.package-lock.json')) {
  if (!run('npm', 'ci', '--no-audit', '--no-fund')) {
    console.error('Set-up stopped: the packages could not be installed.');
    process.exit(1);
  }
}

const hasPandas = ['-I', '-c', 'import importlib.util, sys; sys.exit(importlib.util.find_spec("pandas") is None)'];
const programs = [
  { packages: ['chromium'], isThere: () => findChromium() !== null, without: 'Orvanta has no windows' },
  {
    packages: ['bubblewrap', 'python3-pandas'],
    isThere: () => succeeds('bwrap', '--version') && succeeds('/usr/bin/python3', ...hasPandas),
    without: "the agent can't compute in Python",
  },
  {
    packages: ['xvfb', 'xdotool'],
    isThere: () => process.env.npm_lifecycle_event !== 'pretest' || succeeds('which', 'Xvfb', 'xdotool'),
    without: "the build for people isn't tried",
  },
].filter(({ packages: [first], isThere }) => (process.platform === 'linux' || first === 'chromium') && !isThere());

if (programs.length > 0 && process.getuid?.() === 0 && succeeds('apt-get', '--version')) {
  const options = ['-y', '-qq', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=300'];
  run('apt-get', 'update', '-qq');
  // One that a system doesn't have must not keep the others out.
  for (const { packages } of programs) run('apt-get', 'install', ...options, ...packages);
}
for (const { packages, isThere, without } of programs) {
  if (!isThere()) console.error(`Without them ${without}. On Debian: sudo apt install ${packages.join(' ')}`);
}
if (!findChromium()) {
  console.error('Chromium, Chrome or Edge must be installed, or named in the variable CHROMIUM.');
  process.exit(1);
}
