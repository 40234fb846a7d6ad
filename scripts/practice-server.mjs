import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const { env } = process;

/**
 * It ends with whoever started it. A program with a data folder of its own has a server of its own.
 * @param {(line: string) => void} say Told where it answers and who can sign in.
 * @param {string[]} options
 */
export async function startPracticeServer(say, ...options) {
  const userData = env.LOCALAPPDATA || env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const data = env.ORVANTA_DATA_DIR
    ? join(env.ORVANTA_DATA_DIR, 'stand-in-server')
    : join(userData, 'orvanta-stand-in');
  const chats = env.STAND_CHAT_LIST ? ['--chats', env.STAND_CHAT_LIST] : [];
  const sales = env.STAND_ROWS ? ['--sales', env.STAND_ROWS] : [];
  const people = env.STAND_PEOPLE ? ['--people', env.STAND_PEOPLE] : [];
  const args = ['--data', data, ...chats, ...sales, ...people, ...options];
  const box = spawn(process.execPath, [join(root, 'dist/stand-ins/box.js'), ...args], {
    stdio: ['pipe', 'pipe', 'inherit'],
    // Ctrl+C in a terminal reaches a whole group of processes; the server is the last to end.
    detached: process.platform !== 'win32',
  });
  const lines = createInterface({ input: box.stdout });
  const [line] = await Promise.race([once(lines, 'line'), once(lines, 'close')]);
  if (!line) {
    console.error('The practice server did not start.');
    process.exit(1);
  }
  /** @type {{ address: string, accounts: { email: string, password: string, role: string, managesGroup: boolean }[] }} */
  const { address, accounts } = JSON.parse(line);
  say(`Practice server: ${address}`);
  for (const { email, password, role, managesGroup } of accounts) {
    const who = managesGroup && role === 'member' ? 'manager' : role;
    say(`Sign in as ${`${who}:`.padEnd(8)} ${email.padEnd(19)}  ${password}`);
  }
  return { box, address, account: accounts[0] };
}
