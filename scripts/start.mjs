// Builds what changed and starts Orvanta, with a practice server and a practice engine where none is named.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { authoritiesFile } from './authorities.mjs';
import { buildWhatChanged } from './build.mjs';
import { startPracticeServer } from './practice-server.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const args = process.argv.slice(2);
const announces = args.includes('--headless') || args.includes('--announce');
const { env } = process;
/** Then standard output belongs to the one line that tests read. */
const say = announces ? console.error : console.log;

/** Ctrl+C in a terminal reaches a whole group of processes. These end in order: told once, and the server last. */
const detached = process.platform !== 'win32';

/** The engine is started with a search path that has no Node, and found again by its own path. */
function writeEngineLauncher() {
  const engine = join(root, 'dist/stand-ins/engine.js');
  const windows = process.platform === 'win32';
  const examples = /^\d+(,\d+)*$/.exec(env.STAND_CHATS ?? '')?.[0];
  const options = [...(examples ? ['--examples', examples] : []), ...(env.STAND_NO_METADATA ? ['--no-metadata'] : [])];
  const folder = join(root, 'dist/stand-ins', options.length > 0 ? `with${options.join('-')}` : '');
  const launcher = join(folder, windows ? 'opencode.cmd' : 'opencode');
  const more = options.map((option) => ` ${option}`).join('');
  const quote = (/** @type {string} */ path) => `'${path.replaceAll("'", `'\\''`)}'`;
  const script = windows
    ? `@"${process.execPath}" "${engine}" %*${more}\r\n`
    : `#!/bin/sh\nexec ${quote(process.execPath)} ${quote(engine)} "$@"${more}\n`;
  mkdirSync(folder, { recursive: true });
  if (!existsSync(launcher) || readFileSync(launcher, 'utf8') !== script) writeFileSync(launcher, script);
  chmodSync(launcher, 0o755);
  return launcher;
}

// Many that start side by side must not build side by side, whatever is edited meanwhile: tests build once.
if (!env.ORVANTA_BUILT) await buildWhatChanged();
env.ORVANTA_OPENCODE_BIN ||= writeEngineLauncher();
// No Office program has the add-in here that would switch them on.
env.ORVANTA_DOCUMENT_TOOLS ??= '1';
const authorities = authoritiesFile();
if (authorities) env.NODE_EXTRA_CA_CERTS = authorities;
const server = env.ORVANTA_SERVER_URL ? null : await startPracticeServer(say);
say('Documents to work with: npm run office');
// Another can be chosen in the window, as in a build for people.
if (server) env.ORVANTA_DEFAULT_SERVER_URL = server.address;
// The key of a real model is the practice server's alone.
for (const name of Object.keys(env)) if (name.startsWith('STAND_MODEL_')) delete env[name];

// Node looks up half as many names at a time as it has threads; a web page asks for dozens.
env.UV_THREADPOOL_SIZE ||= '32';

const program = spawn(process.execPath, [join(root, 'dist/main/main.js'), ...args], {
  stdio: ['ignore', announces ? 'pipe' : 'inherit', 'inherit', 'ipc'],
  detached,
});
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
  process.on(signal, () => program.kill(signal));
}
process.on('disconnect', () => program.kill());
process.channel?.unref();
if (program.stdout) {
  createInterface({ input: program.stdout }).on('line', (line) => {
    if (!line.startsWith('{"debugger"')) return console.error(line);
    const { email = null, password = null } = server?.account ?? {};
    console.log(JSON.stringify({ ...JSON.parse(line), email, password }));
  });
}
const [code] = await once(program, 'close');
if (server && server.box.exitCode === null && server.box.signalCode === null) {
  server.box.stdin.end();
  await once(server.box, 'exit');
}
process.exitCode = code ?? 1;
