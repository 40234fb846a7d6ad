import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';

const TIMEOUT_MS = 10_000;

/** Runs one of the programs that Windows consists of, and gives what it printed. */
export type WindowsTool = (args: readonly string[]) => Promise<string>;

export function windowsTool(name: 'reg' | 'netstat' | 'tasklist'): WindowsTool {
  // Never by its bare name: that would find any program of the same name that lies earlier in the path.
  const program = join(process.env.SystemRoot || 'C:\\Windows', 'System32', `${name}.exe`);
  return async (args) => {
    const options = { encoding: 'buffer', timeout: TIMEOUT_MS, windowsHide: true } as const;
    const { stdout } = await promisify(execFile)(program, args, options);
    return consoleText(stdout);
  };
}

/** These programs write in the console's code page: that of Russian Windows, or UTF-8 where the person has chosen so. */
function consoleText(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('ibm866').decode(bytes);
  }
}
