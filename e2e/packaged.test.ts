/*
 * Builds the program as it is handed out, unpacks it where nobody may write, and uses it from
 * outside as a person would: by keyboard on a virtual X screen. As nothing can look into the
 * window, progress is read from what the test's own server was asked, and from the processes and
 * files left behind. The helpers below register their own clean-up with the running test, so they
 * have to be called from within one.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { SIGN_IN_METHODS_PATH } from '../src/contract/sign-in.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';
import { descendantsOf, isAlive } from './process-tree.ts';

/**
 * A computer without `which` itself gives a null status, which counts as missing too, so the test
 * is skipped rather than failed.
 */
const missing = ['Xvfb', 'xdotool'].filter((tool) => spawnSync('which', [tool]).status !== 0);
if (missing.length > 0) console.warn(`The build for people isn't tried: ${missing.join(' and ')} can't be found.`);

/** Root may write everywhere, and its Chromium runs without fences. */
const ORDINARY = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {};

test.skipIf(missing.length > 0)(
  'a build for people serves whoever has no Node and no rights',
  { timeout: 120_000 },
  async () => {
    const server = await startOwnServer();
    onTestFinished(() => server.dispose());
    const folder = openFolder();
    const archive = build(join(folder, 'made'), server);
    const [program, home] = [join(folder, 'program'), join(folder, 'home')];
    mkdirSync(program);
    mkdirSync(home, { mode: 0o777 });
    // The mode given to mkdir is cut by the umask, for example 0o777 to 0o755 under 022, while
    // chmod sets it in full. The program may run as another user than the test and has to write
    // here.
    chmodSync(home, 0o777);
    execFileSync('tar', ['-xzf', archive, '-C', program, '--strip-components=1']);
    // Takes the right to write from everybody. Root would not be held back by this, which is why
    // the program is started with ORDINARY.
    execFileSync('chmod', ['-R', 'a-w', program]);
    const holds = (place: string) => readdirSync(join(program, place)).sort().join(' ');
    expect(holds('')).toBe('dist licences node node_modules orvanta package.json resources');
    expect(holds('dist')).toBe('authorities.mjs export main renderer');
    expect(holds('dist/export')).toBe('engine-worker.js.gz engine.wasm.gz viewer.css viewer.js');
    expect(holds('resources')).toBe('agent icon.png opencode opencode-config practice-engine release-notes ripgrep');
    expect(holds('resources/ripgrep')).toBe('rg');

    const screen = await openScreen();
    // The environment replaces that of the test instead of adding to it. NODE_OPTIONS names an
    // option that doesn't exist, so a Node that heeded the variable would refuse to start.
    const start = () => {
      const started = spawn(join(program, 'orvanta'), {
        env: { HOME: home, PATH: '/usr/bin:/bin', DISPLAY: screen, NODE_OPTIONS: '--no-such-option' },
        stdio: 'ignore',
        ...ORDINARY,
      });
      onTestFinished(() => void started.kill('SIGKILL'));
      return started;
    };
    const orvanta = start();
    // Listened for before anything can end the program, as an exit that came earlier than the
    // listener would be waited for in vain.
    const ended = once(orvanta, 'exit');
    const keyboard = (...args: string[]) =>
      execFileSync('xdotool', args, { env: { ...process.env, DISPLAY: screen }, encoding: 'utf8' });
    // With --sync the search waits until a window is there, and the words in `act` are then
    // applied to the window found.
    const ofWindow = (...act: string[]) => keyboard('search', '--sync', '--onlyvisible', '--class', 'Orvanta', ...act);
    const { email, password } = server.accounts[0]!;
    const wasAsked = (path: string) => server.box.requests().some((request) => request.path === path);

    // The program asks for the ways to sign in by itself, so this request shows that it has
    // started and reached the server.
    await expect.poll(() => wasAsked(SIGN_IN_METHODS_PATH), { timeout: 30_000 }).toBe(true);
    // Nothing tells from outside when a field has the focus.
    await repeatUntil(
      () => wasAsked('/api/auth/sign-in/email'),
      () => {
        // Selects what an earlier attempt may have typed, so that typing again replaces it instead
        // of adding to it.
        keyboard('key', 'ctrl+a');
        keyboard('type', '--delay', '5', email);
        keyboard('key', 'Tab', 'ctrl+a');
        keyboard('type', '--delay', '5', password);
        keyboard('key', 'Return');
      },
    );
    await repeatUntil(
      () => server.box.modelRequests().length > 0,
      () => {
        keyboard('key', 'ctrl+a');
        keyboard('type', '--delay', '5', 'Is it there?');
        keyboard('key', 'Return');
      },
    );
    const threads = async () => JSON.stringify(await server.askAs(server.accounts[0], 'GET /v1/threads'));
    await expect.poll(threads, { timeout: 20_000 }).toContain('Is it there?');

    // Listed while the program still runs: once it has ended, its children get another parent and
    // can't be found through its pid.
    const started = descendantsOf(orvanta.pid!);
    expect(started.some(({ command }) => command.includes('practice-engine'))).toBe(true);
    // A size other than the first one, to be found again after the restart on the same home
    // folder.
    ofWindow('windowsize', '--sync', '900', '600');
    keyboard('key', 'ctrl+q');
    // An exit code of 0 and no signal: the program has ended by itself.
    expect(await ended).toEqual([0, null]);
    await expect.poll(() => started.filter(isAlive)).toEqual([]);
    expect(readdirSync(home).sort()).toEqual(['.cache', '.local']);

    const again = start();
    expect(ofWindow('getwindowgeometry')).toContain('900x600');
    again.kill();
    await once(again, 'exit');
  },
);

/** A folder that ordinary users may enter, as only its own user may enter those made for tests. */
function openFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-packaged-'));
  // Adds the right to enter but not to list: a folder made with 0o700 becomes 0o711. The folder
  // above needs it as well, since a path can be followed only if all its folders may be entered.
  for (const place of [tmpdir(), folder]) chmodSync(place, statSync(place).mode | 0o111);
  onTestFinished(() => {
    // Files can't be removed from a folder without the right to write in it, and the test has
    // taken that right away.
    execFileSync('chmod', ['-R', 'u+w', folder]);
    // A browser whose program was killed writes a moment longer.
    rmSync(folder, { recursive: true, maxRetries: 10 });
  });
  return folder;
}

/** Makes the build as an organisation does, and gives its archive. */
function build(into: string, server: OwnServer): string {
  const script = resolve(import.meta.dirname, '../scripts/package.mjs');
  const env = { ...process.env, ORVANTA_DEFAULT_SERVER_URL: server.box.origin };
  const printed = execFileSync(process.execPath, [script, into], { env, encoding: 'utf8' }).trim().split('\n');
  // Each printed line has to be the path of something that exists. Comparing with an empty list
  // makes a failure name the paths that don't.
  expect(printed.filter((path) => !existsSync(path))).toEqual([]);
  return printed.find((path) => path.endsWith('.tar.gz'))!;
}

/** Gives the name of an X display that nobody sees. */
async function openScreen(): Promise<string> {
  // Xvfb picks a free display by itself and writes its number to descriptor 3, the fourth entry of
  // `stdio`. A line `99` thus becomes `:99`.
  const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1280x800x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  onTestFinished(() => void screen.kill());
  const [number] = await once(createInterface(screen.stdio[3] as Readable), 'line');
  return `:${number}`;
}

/**
 * Acts up to five times and looks for the result about every 100 ms for 3 s after each, so it
 * gives up after some 15 s besides the acting. `act` runs at least once, even if the goal is
 * reached already, and has to bear repetition.
 */
async function repeatUntil(isDone: () => boolean, act: () => void): Promise<void> {
  for (let attempt = 0; attempt < 5; attempt += 1) {
    act();
    for (let waited = 0; waited < 3000; waited += 100) {
      if (isDone()) return;
      await wait(100);
    }
  }
  throw new Error('The keyboard has reached nothing');
}
