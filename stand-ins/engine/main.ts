import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { announcement, DATA_FOLDER, DATA_VARIABLE, PASSWORD_VARIABLE } from './protocol.ts';
import { startEngineServer } from './server/engine-server.ts';

const PARENT_CHECK_MS = 500;
/** Long enough for the next start of the application to find it, as it would find any engine that was left behind. */
const LIFE_WITHOUT_PARENT_MS = 30_000;

const starter = process.ppid;
const parentCheck = setInterval(() => {
  if (!starterLives()) outliveParent();
}, PARENT_CHECK_MS).unref();
// Whoever reads this is gone: the check above can't see a starter that left before it began.
for (const output of [process.stdout, process.stderr]) output.on('error', outliveParent);

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    port: { type: 'string', default: '0' },
    hostname: { type: 'string', default: '127.0.0.1' },
    // Only there to be seen in the list of processes: it tells which engine program this is.
    launcher: { type: 'string' },
  },
});
const password = process.env[PASSWORD_VARIABLE];
const data = process.env[DATA_VARIABLE];
if (positionals[0] !== 'serve' || values.hostname !== '127.0.0.1' || !password || !data) {
  console.error(`Usage: ${PASSWORD_VARIABLE}=… ${DATA_VARIABLE}=… engine serve [--port N] [--hostname 127.0.0.1]`);
  process.exit(2);
}

const { origin } = await startEngineServer({
  port: Number(values.port),
  password,
  dataFolder: join(data, DATA_FOLDER),
  environment: process.env,
});
console.log(announcement(origin));

function outliveParent(): void {
  clearInterval(parentCheck);
  setTimeout(() => process.exit(), LIFE_WITHOUT_PARENT_MS);
}

/** Windows keeps the number of a parent that has gone; elsewhere an orphan gets another parent. */
function starterLives(): boolean {
  if (process.platform !== 'win32') return process.ppid === starter;
  try {
    return process.kill(starter, 0);
  } catch {
    return false;
  }
}
