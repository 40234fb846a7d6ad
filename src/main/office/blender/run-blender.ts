import { type ExecFileException, execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { blenderCall } from './blender-code.ts';
import { type BlenderIdentity, readIdentity } from './blender-link.ts';

const PROBE_TIMEOUT_MS = 30_000;
const MAX_OUTPUT_BYTES = 16 * 1024 * 1024;
const MAX_TOLD_CHARS = 500;

interface BlenderRun {
  readonly timeoutMs: number;
  readonly env?: NodeJS.ProcessEnv;
}

/** Runs Blender without its window until it ends; fails when it ends badly or not in time. */
export async function runBlender(executable: string, args: readonly string[], run: BlenderRun): Promise<void> {
  const options = {
    timeout: run.timeoutMs,
    env: { ...process.env, ...run.env },
    maxBuffer: MAX_OUTPUT_BYTES,
    windowsHide: true,
  };
  try {
    await promisify(execFile)(executable, args, options);
  } catch (error) {
    // The fault's own message repeats the whole script.
    const { code, killed, stderr = '' } = error as ExecFileException & { readonly stderr?: string };
    const how = killed ? 'did not end in time' : `failed (${code})`;
    throw new Error(`Blender ${how}: ${stderr.slice(-MAX_TOLD_CHARS).trim()}`);
  }
}

/** Starts a Blender of its own that tells what it is. */
export function probeBlender(executable: string): Promise<BlenderIdentity> {
  return inOwnFolder(async (folder) => {
    const output = join(folder, 'probe.json');
    await runBlender(executable, ['--background', '--python-expr', blenderCall('probe()')], {
      timeoutMs: PROBE_TIMEOUT_MS,
      env: { ORVANTA_BLENDER_PROBE_OUTPUT: output },
    });
    const identity = readIdentity(jsonObjectIn(await readFile(output, 'utf8')));
    if (!identity) throw new Error('Blender told nothing of itself');
    return identity;
  });
}

/** A folder that is gone when the task is over. */
export async function inOwnFolder<Result>(task: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'orvanta-blender-'));
  try {
    return await task(folder);
  } finally {
    // A virus scanner may hold a file for a moment.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
  }
}
