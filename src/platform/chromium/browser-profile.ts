import { mkdir, readFile, readlink, rm, rmdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { outputOf } from '../system/run-program.ts';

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
/** It may be writing what its sites know the person by. */
const PATIENCE_WITH_LOGINS_MS = 8000;

interface PreparedProfile {
  /** Another than the usual one when a browser hangs there. */
  readonly profile: string;
  /** The browser knows where its window was, and how large. */
  readonly knowsPlace: boolean;
}

/** Makes a profile ready for a new browser. */
export async function prepareProfile(usual: string, zoomLevel: number): Promise<PreparedProfile> {
  const profile = (await isLeft(usual)) ? usual : `${usual}-spare`;
  await removeLock(profile);
  const { browser } = await writePreferences(join(profile, 'Default'), zoomLevel);
  return { profile, knowsPlace: Boolean(browser?.app_window_placement) };
}

/**
 * Makes a profile ready whose content no other folder can replace: a browser that hangs in it is ended, whatever it was
 * doing.
 */
export async function seizeProfile(folder: string): Promise<void> {
  if (!(await isLeft(folder, PATIENCE_WITH_LOGINS_MS))) {
    const owner = await ownerOf(folder);
    if (owner) process.kill(owner, 'SIGKILL');
    if (!(await isLeft(folder))) throw new Error('Another browser works in this profile and does not end');
  }
  await removeLock(folder);
  await writePreferences(join(folder, 'Default'), 0);
}

/** A browser whose program was killed ends by itself, but a moment later than the program. */
async function isLeft(folder: string, patienceMs = PATIENCE_MS): Promise<boolean> {
  for (const until = Date.now() + patienceMs; await ownerOf(folder); await wait(20)) {
    if (Date.now() > until) return false;
  }
  return true;
}

interface KeptPreferences {
  readonly browser?: { readonly app_window_placement?: object };
}

/** Chromium reads them once, at its start, and keeps its own beside ours. */
async function writePreferences(folder: string, zoomLevel: number): Promise<KeptPreferences> {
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
  return preferences;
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

/** The process that works in a profile. Its lock is a link to "host-pid". */
async function ownerOf(folder: string): Promise<number | null> {
  const lock = await readlink(join(folder, LOCK)).catch(() => null);
  const pid = Number(lock?.slice(lock.lastIndexOf('-') + 1));
  // Host and number can be of another life of this machine, so the process itself is looked at.
  return pid && (await commandLineOf(pid)).includes(folder) ? pid : null;
}

async function commandLineOf(pid: number): Promise<string> {
  if (process.platform === 'linux') return readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '');
  return outputOf('ps', ['-ww', '-o', 'command=', '-p', `${pid}`]).catch(() => '');
}
