import { execFile, spawn } from 'node:child_process';

/** What a program printed; fails when it isn't there or ends with an error. */
export function outputOf(
  program: string,
  args: readonly string[],
  environment: NodeJS.ProcessEnv = {},
): Promise<string> {
  return new Promise((settle, fail) => {
    const options = { env: { ...process.env, ...environment }, windowsHide: true };
    execFile(program, args, options, (fault, output) => (fault ? fail(fault) : settle(output)));
  });
}

/** Gives a program its input and waits until it has ended well; what it leaves running may go on. */
export function feed(program: string, args: readonly string[], input: string | Uint8Array): Promise<void> {
  return new Promise((settle, fail) => {
    const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true });
    child.once('error', fail);
    child.once('exit', (code) => (code === 0 ? settle() : fail(new Error(`${program} failed (exit code ${code})`))));
    child.stdin.on('error', () => {});
    child.stdin.end(input);
  });
}

const TAKEN_AFTER_MS = 3_000;

/** Starts a program that outlives this one. Settles when it ends well or still runs after a moment. */
export function launch(program: string, args: readonly string[]): Promise<void> {
  return new Promise((settle, fail) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore', windowsHide: true });
    child.unref();
    const taken = setTimeout(settle, TAKEN_AFTER_MS);
    child.once('error', (fault) => {
      clearTimeout(taken);
      fail(fault);
    });
    child.once('exit', (code) => {
      clearTimeout(taken);
      if (code === 0) settle();
      else fail(new Error(`${program} could not open it (exit code ${code})`));
    });
  });
}
