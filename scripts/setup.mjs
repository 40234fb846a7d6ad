// Brings this machine to what package-lock.json and the program need. Plain Node: it runs before anything is installed.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { findChromium } from '../src/platform/find-chromium.mjs';

/** @param {string} command @param {string[]} args */
const succeeds = (command, ...args) => spawnSync(command, args).status === 0;

const isTested = /^(pre)?test$/.test(process.env.npm_lifecycle_event ?? '');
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
    isThere: () => !isTested || succeeds('which', 'Xvfb', 'xdotool'),
    without: "the build for people isn't tried",
  },
];

/** Of Debian: elsewhere, and without the right to, people install them themselves. */
async function installPrograms() {
  const missing = programs.filter(
    ({ packages, isThere }) => (process.platform === 'linux' || packages.includes('chromium')) && !isThere(),
  );
  if (missing.length > 0 && process.getuid?.() === 0 && succeeds('apt-get', '--version')) {
    const install = 'apt-get install -y -qq --no-install-recommends -o DPkg::Lock::Timeout=300';
    const groups = missing.map(({ packages }) => packages.join(' '));
    // One that a system doesn't have must not keep the others out.
    const oneByOne = groups.map((group) => `${install} ${group}`).join('; ');
    const command = `apt-get update -qq; ${install} ${groups.join(' ')} || { ${oneByOne}; }`;
    console.log(`> ${command}`);
    await once(spawn('sh', ['-c', command], { stdio: 'inherit' }), 'exit');
  }
  for (const { packages, isThere, without } of missing) {
    if (!isThere()) console.error(`Without them ${without}. On Debian: sudo apt install ${packages.join(' ')}`);
  }
  if (findChromium()) return;
  console.error('Chromium, Chrome or Edge must be installed, or named in the variable CHROMIUM.');
  process.exit(1);
}

function installPackages() {
  /** @param {string} path */
  const changed = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  if (changed('package-lock.json') <= changed('node_modules/.package-lock.json')) return;
  const command = 'npm ci --no-audit --no-fund';
  console.log(`> ${command}`);
  if (spawnSync(command, { stdio: 'inherit', shell: true }).status === 0) return;
  console.error('Set-up stopped: the packages could not be installed.');
  process.exit(1);
}

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
/** Settles once they are there; the packages are at once, since both are fetched side by side. */
export const programsInstalled = installPrograms();
installPackages();
