/*
 * Drives createBlenderApp through its public methods with a shell script in the place of Blender
 * and a local HTTP server in the place of the add-on's download. The script reads the identity
 * file beside it, logs its arguments in calls and keeps an installed add-on as installed. A test
 * steers the app by three means: become changes what the program tells of itself, say changes what
 * the link reports, and served changes what the download answers. The order matters, since openApp
 * sets all three back to their defaults.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { BlenderStatus } from '../../../shared/local-applications.ts';
import { refusal } from '../../../shared/result.ts';
import { createLogger } from '../../log/create-logger.ts';
import { createBlenderApp } from './blender-app.ts';
import type { BlenderLinkState } from './blender-link.ts';
import { blenderAt } from './find-blender.ts';

/** Tells what the file beside it says, writes down what it is told, and keeps what it is to install. */
const BLENDER = `#!/bin/sh
cd "$(dirname "$0")"
echo "$*" >> calls
case "$1" in
  --background)
    grep -q broken identity && echo "Нет видеокарты" >&2 && exit 1
    [ -e installed ] && addon='{"module":"mcp","version":"1.0.3"}'
    sed "s/NULL/\${addon:-null}/" identity > "$ORVANTA_BLENDER_PROBE_OUTPUT" ;;
  --command)
    [ "$2 $3 $4 $5 $6" = "extension install-file -r user_default -e" ] || exit 2
    grep -q forgetful identity || mv "$7" installed ;;
esac
`;

const ADDON = Buffer.from('the add-on');
let server: Server;
let served: { status: number; body: Uint8Array };
let url: string;
beforeAll(async () => {
  // Port 0 has the system pick a free one. The handler reads served at each request, so a test can
  // change the answer after the server has started.
  server = createServer((_, response) => response.writeHead(served.status).end(served.body)).listen(0, '127.0.0.1');
  await once(server, 'listening');
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp.zip`;
});
afterAll(() => server.close());

/**
 * The platform only steers the app's own branches, so the Windows paths are tested on a system
 * that can run a shell script.
 */
function openApp({ release = true, platform = 'win32' as NodeJS.Platform } = {}) {
  // The space and the Cyrillic letters in the folder's name have each start of the program go
  // through a path with both.
  const folder = mkdtempSync(join(tmpdir(), 'Мой Blender '));
  const program = join(folder, 'blender.exe');
  writeFileSync(program, BLENDER);
  chmodSync(program, 0o700);
  // Rewrites the whole identity from the defaults, so what an earlier call changed is gone unless
  // it is given again. Keys such as broken and forgetful do their work by their mere presence: the
  // script greps the file for these words.
  const become = (about: object) => {
    const identity = { application: 'blender', pid: 7, background: true, version: [5, 1, 0], online: true, ...about };
    // The quotes around NULL are taken off so that the script's sed can put either null or the
    // add-on's JSON object there.
    writeFileSync(join(folder, 'identity'), JSON.stringify({ ...identity, addon: 'NULL' }).replace('"NULL"', 'NULL'));
  };
  become({});
  let stored = { enabled: false, executable: null as string | null };
  let link: BlenderLinkState = { kind: 'absent' };
  const log: string[] = [];
  // Shared by all tests of the file, so a test that wants another answer must set served after
  // openApp.
  served = { status: 200, body: ADDON };
  const app = createBlenderApp({
    settings: {
      read: () => stored,
      update(change) {
        stored = { ...stored, ...change };
      },
    },
    link: { check: async () => link },
    logger: createLogger('test', (line) => log.push(line)),
    release: release ? { url, digest: createHash('sha256').update(ADDON).digest('hex') } : null,
    platform,
    // Keeps a Blender that is installed on the test computer out of the results: only a chosen
    // program is found.
    find: async () => null,
  });
  const say = (state: BlenderLinkState) => {
    link = state;
  };
  const calls = () => (existsSync(join(folder, 'calls')) ? readFileSync(join(folder, 'calls'), 'utf8') : '');
  return { app, folder, program, become, say, log, calls, stored: () => stored };
}

const connected = (version = [5, 1, 0]): BlenderLinkState => ({
  kind: 'connected',
  identity: { application: 'blender', pid: 7, version, background: false, online: true, addon: null },
  windows: 2,
});
/**
 * Matches a part of the message, and leaves verified and installByHand unchecked; tests that care
 * about those look at them with toMatchObject.
 */
const status = (state: BlenderStatus['state'], words: string, enabled = false) =>
  expect.objectContaining({ state, enabled, message: expect.stringContaining(words) });

// One long walk in which each step builds on the settings, the remembered probe and the installed
// file that the steps before it left.
test('from a computer without Blender to one where the agent may work in it', async () => {
  const { app, program, folder, become, say, calls, stored } = openApp();
  expect(await app.setEnabled(true)).toEqual(status('not_found', 'Установите Blender 5.1'));
  expect(await app.chooseExecutable(join(folder, 'identity'))).toEqual(
    refusal('Это не программа Blender. Выберите файл blender.exe.'),
  );

  // The fourth number is there to be dropped: the message tells 5.0.9 of [5, 0, 9, 1].
  become({ version: [5, 0, 9, 1] });
  expect(await app.chooseExecutable(program)).toEqual(status('version_too_old', 'Установлен Blender 5.0.9, а нужен'));
  expect(await app.setEnabled(true)).toEqual(status('version_too_old', ''));
  become({ online: false });
  // As an update does.
  utimesSync(program, 1, 1);
  // The changed modification time voids the remembered probe, and status starts no program to
  // replace it.
  expect(await app.status()).toEqual(status('not_checked', 'Нажмите «Проверить Blender»'));
  // Online access is off here as well, but the missing add-on is told first.
  expect(await app.recheck()).toEqual(status('addon_missing', 'Нажмите «Установить дополнение»'));

  // Switching on installs the add-on and looks again. The switch itself stays off, as the expected
  // enabled: false shows.
  expect(await app.setEnabled(true)).toEqual(status('online_access_needed', 'Allow Online Access'));
  expect(readFileSync(join(folder, 'installed'))).toEqual(ADDON);
  become({});
  expect(await app.recheck()).toEqual(status('off', 'Дополнение установлено'));
  const before = calls();
  expect(await app.status()).toEqual(status('off', 'Дополнение установлено'));
  // An unchanged call log proves that status answered from the remembered probe.
  expect(calls()).toBe(before);

  expect(await app.setEnabled(true)).toEqual(status('no_connection', 'Запустите Blender', true));
  say(connected());
  expect(await app.status()).toEqual(status('connected', 'Открыто окон Blender: 2.', true));
  // With a running Blender the version comes from the link, whatever the probe of the installed
  // program had told.
  say(connected([4, 5, 0]));
  expect(await app.status()).toEqual(status('version_too_old', '4.5.0', true));
  say(connected());
  expect(await app.setEnabled(false)).toEqual(status('off', 'Blender запущен'));
  expect(stored()).toEqual({ enabled: false, executable: program });
  // The installation's last argument is the path of the downloaded file; the folder around it must
  // be gone afterwards.
  const downloaded = /-e (.*mcp-1\.0\.3\.zip)$/m.exec(calls())?.[1] ?? expect.fail();
  expect(existsSync(dirname(downloaded))).toBe(false);
});

test.each([
  ['another file', { status: 200, body: Buffer.from('no add-on') }, 'не совпал с контрольной суммой'],
  ['a file without end', { status: 200, body: Buffer.alloc(35_951) }, 'Не удалось скачать'],
  ['an error', { status: 503, body: ADDON }, 'Не удалось скачать'],
])('%s in place of the add-on never reaches Blender', async (_, answer, reason) => {
  const { app, program, calls, stored } = openApp();
  await app.chooseExecutable(program);
  served = answer;
  expect(await app.setEnabled(true)).toEqual(refusal(expect.stringContaining(reason)));
  // The log isn't empty, as choosing the program has started it with --background. Only an
  // installation would use --command.
  expect(calls()).not.toContain('--command');
  expect(stored().enabled).toBe(false);
});

test('an add-on that is missing after its installation is told as a failure', async () => {
  const { app, program, become } = openApp();
  // The script then ends with success but keeps no file, so only the look after the installation
  // can notice it.
  become({ forgetful: true });
  await app.chooseExecutable(program);
  expect(await app.setEnabled(true)).toEqual(refusal(expect.stringContaining('не смог установить')));
});

test('a build that knows no release downloads nothing, and says what to do', async () => {
  const { app, program } = openApp({ release: false });
  const byHand = status('addon_missing', 'установите дополнение в Blender вручную');
  // The matcher passes over installByHand, which the next line checks by itself.
  expect(await app.chooseExecutable(program)).toEqual(byHand);
  expect(await app.recheck()).toMatchObject({ installByHand: true });
  expect(await app.setEnabled(true)).toEqual(refusal(expect.stringContaining('вручную')));
});

test('a Blender that does not start is told as such, until it does', async () => {
  const { app, program, become, log } = openApp();
  become({ broken: true });
  const broken = status('no_connection', 'Не удалось проверить установленный Blender');
  expect(await app.chooseExecutable(program)).toEqual(broken);
  // The script writes this to its error output before it exits with 1, so the cause has to reach
  // the log while the person reads a general text.
  expect(log.join()).toContain('Нет видеокарты');
  expect(await app.recheck()).toMatchObject({ verified: false });
  become({});
  expect(await app.recheck()).toEqual(status('addon_missing', ''));
});

test('why a Blender that runs can not be reached is told with what to do about it', async () => {
  const { app, program, folder, say } = openApp();
  // With the add-on in place from the start, setEnabled gets as far as storing the switch, which
  // the expected enabled: true relies on.
  writeFileSync(join(folder, 'installed'), '');
  await app.chooseExecutable(program);
  await app.setEnabled(true);
  // The first three states are answered without regard to the installed program. The others get
  // their words by way of the remembered probe.
  const reasons: readonly [BlenderLinkState, string][] = [
    [{ kind: 'several' }, 'Закройте лишние окна'],
    [{ kind: 'exposed' }, 'укажите Host localhost'],
    [{ kind: 'busy' }, 'Закройте окно или дождитесь'],
    [{ kind: 'unverified' }, 'Не удалось проверить, какая программа'],
    [{ kind: 'foreign', program: 'nginx.exe' }, 'занят другой программой (nginx.exe), и'],
    [{ kind: 'foreign', program: null }, 'занят другой программой, и'],
  ];
  for (const [state, words] of reasons) {
    say(state);
    expect(await app.status()).toEqual(status('no_connection', words, true));
  }
});

test('whoever switches Blender off while it is still looked at has it off', async () => {
  const { app, program, folder } = openApp();
  writeFileSync(join(folder, 'installed'), '');
  await app.chooseExecutable(program);
  // Not awaited on purpose: the second call must come while the first still looks, so that the
  // first finds the switch count changed and stores nothing.
  const connecting = app.setEnabled(true);
  await app.setEnabled(false);
  expect(await connecting).toEqual(status('off', ''));
});

test('elsewhere than on Windows nothing is started', async () => {
  const { app, program, calls } = openApp({ platform: 'linux' });
  for (const answer of [app.status(), app.setEnabled(true), app.chooseExecutable(program)]) {
    expect(await answer).toEqual(status('unavailable', 'только на Windows'));
  }
  expect(calls()).toBe('');
  // The program is recognised as a Blender even so, which leaves the platform as the cause of the
  // refusals above.
  expect(await blenderAt(program)).not.toBeNull();
});
