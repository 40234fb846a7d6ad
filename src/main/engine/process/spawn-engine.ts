import { ChildProcess, spawn } from 'node:child_process';
import { PORT_LINE } from '../engine-names.ts';

export const ENGINE_LOOPBACK_HOST = '127.0.0.1';
export const ENGINE_SERVE_ARGS = ['serve', '--port', '0', '--hostname', ENGINE_LOOPBACK_HOST];
const PORT_SEARCH_CHARS = 2000;
const DIAGNOSTICS_CHARS = 2000;

interface SpawnEngineInput {
  readonly binaryPath: string;
  /** All that the engine gets: nothing of our own environment is added. */
  readonly env: Readonly<Record<string, string>>;
  readonly cwd: string;
  onOutput?(stream: 'stdout' | 'stderr', line: string): void;
}

export interface SpawnedEngine {
  readonly child: Pick<ChildProcess, 'pid' | 'kill'>;
  /** Settles when the process has ended or could not be started. */
  readonly exited: Promise<void>;
  hasExited(): boolean;
  /** The end of what it wrote to its standard error, or why it could not be started. */
  diagnostics(): string;
  /** Fails when the engine ends or `timeoutMs` pass before it has announced its port. */
  port(timeoutMs: number): Promise<number>;
}

/** Never fails: an engine that could not be started is one that has ended. */
export function spawnEngine(input: SpawnEngineInput): SpawnedEngine {
  const { onOutput } = input;
  const child = startProcess(input);
  child.stdout?.setEncoding('utf8');
  child.stderr?.setEncoding('utf8');

  // Where this process ends at once, nobody is left to end the engine, which would go on writing.
  const endToo = () => void child.kill();
  process.on('exit', endToo);

  let ended = false;
  let diagnostics = '';
  const exited = new Promise<void>((resolve) => {
    const settle = () => {
      ended = true;
      process.off('exit', endToo);
      resolve();
    };
    child.once('exit', settle);
    child.on('error', ({ message }) => {
      diagnostics += message;
      // A signal that could not be sent is such an event too.
      if (child.pid === undefined) settle();
    });
  });

  let port: number | null = null;
  let output = '';
  const announced = new Promise<number>((resolve) => {
    const search = (piece: string) => {
      if (port !== null) return;
      output += piece;
      const match = PORT_LINE.exec(output);
      if (!match) {
        output = output.slice(-PORT_SEARCH_CHARS);
        return;
      }
      port = Number(match[1]);
      output = '';
      resolve(port);
    };
    child.stdout?.on('data', search);
    // The number counts once something follows it, and so does the output's end.
    child.stdout?.once('end', () => search('\n'));
  });

  child.stderr?.on('data', (piece: string) => {
    diagnostics = (diagnostics + piece).slice(-DIAGNOSTICS_CHARS);
  });

  if (onOutput) {
    const tees = (['stdout', 'stderr'] as const).map((stream) => {
      const tee = new LineTee((line) => onOutput(stream, line));
      child[stream]?.on('data', (piece: string) => tee.push(piece));
      return tee;
    });
    child.once('close', () => {
      for (const tee of tees) tee.end();
    });
  }

  return {
    child,
    exited,
    hasExited: () => ended,
    diagnostics: () => diagnostics,
    async port(timeoutMs) {
      if (port !== null) return port;
      let timer: NodeJS.Timeout | undefined;
      const late = new Promise<never>((_, reject) => {
        timer = setTimeout(() => reject(new Error('Engine did not announce its port in time')), timeoutMs);
      });
      const gone = exited.then(() => {
        throw new Error('Engine exited before announcing its port');
      });
      try {
        return await Promise.race([announced, late, gone]);
      } finally {
        clearTimeout(timer);
      }
    },
  };
}

function startProcess({ binaryPath, env, cwd }: SpawnEngineInput): ChildProcess {
  // Windows starts a launcher script only through its shell.
  const throughShell = binaryPath.endsWith('.cmd');
  try {
    return spawn(throughShell ? `"${binaryPath}"` : binaryPath, ENGINE_SERVE_ARGS, {
      env,
      cwd,
      stdio: ['ignore', 'pipe', 'pipe'],
      shell: throughShell,
      windowsHide: true,
    });
  } catch (error) {
    // Node tells some failures at once, and others by this event.
    const child = new ChildProcess();
    process.nextTick(() => child.emit('error', error));
    return child;
  }
}

const MAX_TEED_LINE_CHARS = 64 * 1024;

/** Passes a program's output on line by line. */
class LineTee {
  readonly #onLine: (line: string) => void;
  #pending = '';

  constructor(onLine: (line: string) => void) {
    this.#onLine = onLine;
  }

  push(piece: string): void {
    const lines = (this.#pending + piece).split('\n');
    this.#pending = lines.pop() ?? '';
    for (const line of lines) this.#pass(line);
    if (this.#pending.length > MAX_TEED_LINE_CHARS) {
      this.#pass(`${this.#pending.slice(0, MAX_TEED_LINE_CHARS)}… [line truncated]`);
      this.#pending = '';
    }
  }

  end(): void {
    this.#pass(this.#pending);
    this.#pending = '';
  }

  #pass(line: string): void {
    if (line.trim() !== '') this.#onLine(line.endsWith('\r') ? line.slice(0, -1) : line);
  }
}
