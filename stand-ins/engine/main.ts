import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { announcement, DATA_FOLDER, DATA_VARIABLE, PASSWORD_VARIABLE } from './protocol.ts';
import { startEngineServer } from './server/engine-server.ts';

const CHECK_MS = 500;
/** Long enough for the next start of the application to find it, as it would find any engine that was left behind. */
const LIFE_ALONE_MS = 30_000;

outliveStarter();

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    port: { type: 'string', default: '0' },
    hostname: { type: 'string', default: '127.0.0.1' },
    // How many questions each has: 5,500
    examples: { type: 'string' },
    // Keeps nothing of a message that others have noted on its parts.
    'no-metadata': { type: 'boolean', default: false },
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
  keepsMetadata: !values['no-metadata'],
  ...(values.examples && {
    // Where the application makes the folders of its chats.
    examples: { folder: join(data, '../chats'), lengths: values.examples.split(',').map(Number) },
  }),
});
console.log(announcement(origin));

/** Ends this process some time after the application that started it. */
function outliveStarter(): void {
  const starter = process.ppid;
  const check = setInterval(() => {
    if (!isStillThere(starter)) endLater();
  }, CHECK_MS).unref();
  const endLater = () => {
    clearInterval(check);
    setTimeout(() => process.exit(), LIFE_ALONE_MS);
  };
  // Whoever reads this is gone: the check can't see a starter that left before it began.
  for (const output of [process.stdout, process.stderr]) output.on('error', endLater);
}

/** Windows keeps the number of a parent that has gone; elsewhere an orphan gets another parent. */
function isStillThere(starter: number): boolean {
  if (process.platform !== 'win32') return process.ppid === starter;
  try {
    return process.kill(starter, 0);
  } catch {
    return false;
  }
}
