/*
 * Runs a command-line tool to its end and gives back its standard output as text.
 */
import { type ExecFileOptions, execFile } from 'node:child_process';
import { promisify } from 'node:util';

const start = promisify(execFile);

/** What a tool printed; its failure says what went wrong there. */
export async function run(tool: string, args: readonly string[], options: ExecFileOptions = {}): Promise<string> {
  try {
    // The encoding stands after the caller's options, so what comes back is text, not a Buffer.
    const { stdout } = await start(tool, args, { ...options, encoding: 'utf8' });
    return stdout;
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    throw isMissing ? new Error(`The tool ${tool} is missing on this computer`) : error;
  }
}
