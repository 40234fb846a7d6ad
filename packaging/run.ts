import { type ExecFileOptions, execFile } from 'node:child_process';
import { promisify } from 'node:util';

const start = promisify(execFile);

/** What a tool printed; its failure says what went wrong there. */
export async function run(tool: string, args: readonly string[], options: ExecFileOptions = {}): Promise<string> {
  const { stdout } = await start(tool, args, { ...options, encoding: 'utf8' });
  return stdout;
}
