import { mkdir, readFile, readlink, rm, rmdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** No questions about passwords, languages, addresses, printers and kinds of links, no account of the browser's own. */
const QUIET = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  signin: { allowed: false },
  printing: { enabled: false },
  custom_handlers: { enabled: false },
};

const LOCK = 'SingletonLock';
const SOCKET = 'SingletonSocket';
const COOKIE = 'SingletonCookie';
const PATIENCE_MS = 3000;

/** Makes a profile ready for a new browser, and tells its folder: another one when a browser hangs in the usual. */
export async function prepareProfile(usual: string, zoomLevel: number): Promise<string> {
  const folder = (await isLeft(usual)) ? usual : `${usual}-spare`;
  await removeLock(folder);
  await writePreferences(join(folder, 'Default'), zoomLevel);
  return folder;
}

/** A browser whose program was killed ends by itself, but a moment later than the program. */
async function isLeft(folder: string): Promise<boolean> {
  for (const until = Date.now() + PATIENCE_MS; await isInUse(folder); await wait(20)) {
    if (Date.now() > until) return false;
  }
  return true;
}

/** Chromium reads them once, at its start, and keeps its own beside ours. */
async function writePreferences(folder: string, zoomLevel: number): Promise<void> {
  const file = join(folder, 'Preferences');
  const kept = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => ({}));
  const preferences = {
    ...kept,
    ...QUIET,
    profile: { ...kept.profile, ...QUIET.profile },
    partition: { ...kept.partition, default_zoom_level: { x: zoomLevel } },
  };
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(file, JSON.stringify(preferences), { mode: 0o600 });
}

/** What a killed browser leaves: its lock, and its socket in a folder of its own among the system's temporary files. */
export async function removeLock(profile: string): Promise<void> {
  const socket = await readlink(join(profile, SOCKET)).catch(() => null);
  if (socket) {
    await Promise.all([SOCKET, COOKIE].map((name) => rm(join(dirname(socket), name), { force: true })));
    await rmdir(dirname(socket)).catch(() => {});
  }
  await Promise.all([LOCK, SOCKET, COOKIE].map((name) => rm(join(profile, name), { force: true })));
}

/** The lock is a link to "host-pid". Both can be of another life of this machine, so the process itself is looked at. */
async function isInUse(folder: string): Promise<boolean> {
  const owner = await readlink(join(folder, LOCK)).catch(() => null);
  const pid = Number(owner?.slice(owner.lastIndexOf('-') + 1));
  if (!pid) return false;
  try {
    process.kill(pid, 0);
  } catch {
    return false;
  }
  if (process.platform !== 'linux') return true;
  const commandLine = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '');
  return commandLine.includes(folder);
}
