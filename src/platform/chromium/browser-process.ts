import { type ChildProcess, spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { findChromium } from '../find-chromium.mjs';
import { type BrowserFlagOptions, browserEnvironment, browserFlags } from './browser-flags.ts';
import { prepareProfile, removeLock } from './browser-profile.ts';
import { connectProtocol, type ProtocolConnection } from './devtools-connection.ts';

const PATIENCE_AT_END_MS = 3000;
/** Enough for what it says before it ends. */
const KEPT_CHARS = 10_000;

export interface ChromiumStart {
  /** Made ready for it. */
  readonly profile: string;
  /** Beyond those that this needs itself. */
  readonly flags: readonly string[];
  readonly environment: NodeJS.ProcessEnv;
  readonly debuggingPort?: boolean;
  /** How long it may take to end when it is asked to. */
  readonly patienceAtEndMs?: number;
}

export interface BrowserExit {
  readonly code: number | null;
  readonly signal: NodeJS.Signals | null;
  /** What it wrote down last, for whoever looks for the reason. */
  readonly lastWords: string;
}

export interface BrowserProcess {
  /** The folder it works in. */
  readonly profile: string;
  readonly connection: ProtocolConnection;
  /** Null without a debugging port. */
  readonly debuggerAddress: Promise<string | null>;
  /** Settles when the process is gone and has left nothing behind. */
  readonly exit: Promise<BrowserExit>;
  end(): Promise<BrowserExit>;
}

/** Starts Chromium with one window. */
export async function startBrowser(options: BrowserFlagOptions): Promise<BrowserProcess> {
  const { profile, knowsPlace } = await prepareProfile(options.profile, options.zoomLevel);
  return startChromium({
    profile,
    flags: browserFlags({ ...options, profile }, knowsPlace),
    environment: browserEnvironment(options),
    debuggingPort: options.debuggingPort,
  });
}

/** It ends by itself when this process is gone: the pipe between them closes. */
export function startChromium(start: ChromiumStart): BrowserProcess {
  const { profile, flags, environment, debuggingPort = false, patienceAtEndMs = PATIENCE_AT_END_MS } = start;
  const executable = findChromium();
  if (!executable) throw new Error('Chromium is missing');

  const child = spawn(executable, ['--remote-debugging-pipe', `--user-data-dir=${profile}`, ...flags], {
    // It writes down how its pages crash, whatever its flags say: not among the files of the person's own browser.
    env: { ...environment, BREAKPAD_DUMP_LOCATION: join(profile, 'crashes') },
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Ctrl+C in a terminal is for this process, which ends the browser in its own time.
    detached: process.platform !== 'win32',
  });
  let waitedTooLong = false;
  let said = '';
  child.stderr?.setEncoding('utf8').on('data', (more: string) => {
    said = (said + more).slice(-KEPT_CHARS);
  });
  const exit = new Promise<BrowserExit>((resolve, reject) => {
    child.once('error', reject);
    child.once('exit', (code, signal) => {
      // Killed by this process it has ended as it was asked to, only late.
      void removeLock(profile).finally(() =>
        resolve({ ...(waitedTooLong ? { code: 0, signal: null } : { code, signal }), lastWords: said.trim() }),
      );
    });
  });
  const connection = connectProtocol(child.stdio[3] as Writable, child.stdio[4] as Readable);

  return {
    profile,
    connection,
    debuggerAddress: debuggingPort ? readDebuggerAddress(child, () => said) : Promise.resolve(null),
    exit,
    end() {
      // Refused when the browser is ending already.
      connection.browser.send('Browser.close').catch(() => {});
      const limit = setTimeout(() => {
        waitedTooLong = true;
        child.kill('SIGKILL');
      }, patienceAtEndMs);
      return exit.finally(() => clearTimeout(limit));
    },
  };
}

function readDebuggerAddress(child: ChildProcess, said: () => string): Promise<string | null> {
  return new Promise((resolve) => {
    child.stderr?.on('data', () => {
      const address = /^DevTools listening on (ws:\S+)$/m.exec(said())?.[1];
      if (address) resolve(address);
    });
    child.once('exit', () => resolve(null));
  });
}
