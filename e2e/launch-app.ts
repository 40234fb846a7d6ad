import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { chromium, type Locator, type Page } from 'playwright';
import { descendantsOf, type RunningProcess } from './process-tree.ts';

const START_LIMIT_MS = 30_000;
const COMMAND_MARKS = {
  main: 'dist/main/main.js',
  // Its renderers are given most of its other flags.
  browser: '--app=',
  engine: 'dist/stand-ins/engine.js',
  server: 'dist/stand-ins/box.js',
};
/** Tells a kind of the program's processes from the others. */
export const isProcess =
  (kind: keyof typeof COMMAND_MARKS) =>
  ({ command }: RunningProcess) =>
    command.includes(COMMAND_MARKS[kind]);

/** What `npm start` runs. */
export const START_SCRIPT = resolve(import.meta.dirname, '../scripts/start.mjs');

export interface LaunchOptions {
  /** Kept at the end when it is given; otherwise a new one that goes with the program. */
  readonly dataFolder?: string;
  /** An X display to open a real window on; without it the program runs headless. */
  readonly display?: string;
  readonly env?: Readonly<Record<string, string>>;
}

/** What the program says on standard output once its page takes typing. */
interface Announcement extends Credentials {
  readonly debugger: string;
  readonly dataFolder: string;
}

interface Credentials {
  readonly email: string;
  readonly password: string;
}

export interface RunningApp {
  /** The interface page itself, driven beside the program. */
  readonly page: Page;
  readonly dataFolder: string;
  /** The person's home folder, as the program sees it. */
  readonly home: string;
  /** Where messages are written. */
  readonly field: Locator;
  /** There while an answer is under way. */
  readonly stop: Locator;
  /** As a person does. Without credentials it is the one whom the program's own practice server has told of. */
  signIn(credentials?: Credentials): Promise<void>;
  /** Sends a message. */
  say(text: string): Promise<void>;
  /** The application's log so far. */
  log(): string;
  /** What the program has handed to the system's other programs: addresses, files and folders. */
  opened(): string[];
  /** Ends it as a person would, and waits until it has ended. */
  quit(): Promise<void>;
  /** Ends one of its processes at once, without any chance to clean up. */
  kill(which: keyof typeof COMMAND_MARKS): void;
  /** Waits until the program has ended, whatever ended it. */
  ended(): Promise<void>;
  /** Every process that the program has running. */
  processes(): RunningProcess[];
}

/** Starts the built program as `npm start` does. */
export async function launchApp({ dataFolder, display, env }: LaunchOptions = {}): Promise<RunningApp> {
  const folder = dataFolder ?? mkdtempSync(join(tmpdir(), 'orvanta-e2e-'));
  const home = mkdtempSync(join(tmpdir(), 'orvanta-home-'));
  mkdirSync(join(home, 'Downloads'));
  const opener = recordingOpener(home);
  const program = spawn(process.execPath, [START_SCRIPT, display ? '--announce' : '--headless'], {
    env: {
      ...process.env,
      // The keyring, notifications and file manager of whoever runs the tests are left alone.
      DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nonexistent',
      ...(display && { DISPLAY: display }),
      HOME: home,
      PATH: `${opener.folder}${delimiter}${process.env.PATH}`,
      ...env,
      ORVANTA_DATA_DIR: folder,
    },
    // Through the fourth it learns that a test run was broken off.
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  const announced = await announcement(program);
  const browser = await chromium.connectOverCDP(announced.debugger, { noDefaults: true });
  const page = browser.contexts().flatMap((context) => context.pages())[0];
  if (!page) throw new Error('The program has no page');
  // Without a listener Playwright would let the page be closed before the program can say no.
  page.on('dialog', () => {});

  const exited = once(program, 'exit');
  const ended = async () => {
    await exited;
    await browser.close().catch(() => {});
    for (const own of dataFolder ? [home] : [home, folder]) rmSync(own, { recursive: true, force: true });
  };
  const processes = () => descendantsOf(program.pid ?? 0);
  const field = page.getByRole('textbox', { name: 'Сообщение', exact: true });

  return {
    page,
    field,
    stop: page.getByRole('button', { name: 'Остановить', exact: true }),
    dataFolder: announced.dataFolder,
    home,
    async signIn({ email, password } = announced) {
      await page.getByLabel('Почта').fill(email);
      await page.getByLabel('Пароль').fill(password);
      await page.keyboard.press('Enter');
    },
    async say(text) {
      await field.fill(text);
      await field.press('Enter');
    },
    log: () => readFileSync(join(folder, 'logs', 'orvanta.log'), 'utf8'),
    opened: opener.opened,
    quit() {
      program.kill('SIGTERM');
      return ended();
    },
    kill(which) {
      const victim = processes().find(isProcess(which));
      if (!victim) throw new Error(`The program has no ${which} process`);
      process.kill(victim.pid, 'SIGKILL');
    },
    ended,
    processes,
  };
}

/** Stands in the place of the system's own, which would start programs on the machine of whoever runs the tests. */
function recordingOpener(folder: string) {
  const record = join(folder, 'opened');
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\nprintf '%s\\n' "$1" >> '${record}'\n`, { mode: 0o755 });
  return {
    folder,
    opened: () => (existsSync(record) ? readFileSync(record, 'utf8').trimEnd().split('\n') : []),
  };
}

async function announcement(program: ChildProcess): Promise<Announcement> {
  let complaints = '';
  program.stderr?.setEncoding('utf8').on('data', (text: string) => {
    complaints += text;
  });
  let timer: NodeJS.Timeout | undefined;
  const line = new Promise<string>((resolveLine, reject) => {
    const giveUp = (why: string) => reject(new Error(`The program ${why}:\n${complaints}`));
    timer = setTimeout(() => giveUp(`took no typing within ${START_LIMIT_MS} ms`), START_LIMIT_MS);
    program.once('exit', (code) => giveUp(`ended with ${code} before its page took typing`));
    if (program.stdout) createInterface(program.stdout).once('line', resolveLine);
  });
  return JSON.parse(await line.finally(() => clearTimeout(timer)));
}
