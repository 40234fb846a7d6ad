import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { outliveStarter } from './outlive-starter.ts';
import { announcement, DATA_FOLDER, DATA_VARIABLE, PASSWORD_VARIABLE } from './protocol.ts';
import { startEngineServer } from './server/engine-server.ts';

outliveStarter();

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    port: { type: 'string', default: '0' },
    hostname: { type: 'string', default: '127.0.0.1' },
    // Only there to be seen in the list of processes: it tells which engine program this is.
    launcher: { type: 'string' },
    // How many questions each has: 5,500
    examples: { type: 'string' },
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
  ...(values.examples && {
    // Where the application makes the folders of its chats.
    examples: { folder: join(data, '../chats'), lengths: values.examples.split(',').map(Number) },
  }),
});
console.log(announcement(origin));
