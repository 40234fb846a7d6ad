import { appendFile, rename, rm, stat } from 'node:fs/promises';
import { makePrivateDirectoryAsync } from '../data-folder/private-files.ts';
import { type LogPlace, layoutOf } from './log-layout.ts';
import { reportLostLines } from './report-lost-lines.ts';

export interface BackgroundSink {
  (line: string): void;
  /** Settles when everything written so far is on disk or reported as lost. */
  idle(): Promise<void>;
}

/** Never makes its caller wait: what arrives during one write goes out together with the next. */
export function createBackgroundSink(place: LogPlace): BackgroundSink {
  const { dir, maxBytes, current, files } = layoutOf(place);
  let pending: string[] = [];
  let written = Promise.resolve();

  const write = async (lines: readonly string[]) => {
    await makePrivateDirectoryAsync(dir);
    let size = await sizeOf(current);
    let chunk = '';
    for (const line of lines) {
      const payload = `${line}\n`;
      const bytes = Buffer.byteLength(payload);
      if (size > 0 && size + bytes > maxBytes) {
        await append(current, chunk);
        await rotate(files);
        size = 0;
        chunk = '';
      }
      chunk += payload;
      size += bytes;
    }
    await append(current, chunk);
  };

  const writePending = async () => {
    const lines = pending;
    pending = [];
    await write(lines).catch((error: unknown) => reportLostLines(lines, error));
  };

  const sink = (line: string) => {
    if (pending.length === 0) written = written.then(writePending);
    pending.push(line);
  };
  return Object.assign(sink, { idle: () => written });
}

async function append(file: string, chunk: string): Promise<void> {
  if (chunk !== '') await appendFile(file, chunk, { mode: 0o600 });
}

/** Each file takes the place of the next older one; the oldest goes. */
async function rotate(files: readonly string[]): Promise<void> {
  await rm(files.at(-1)!, { force: true });
  for (let index = files.length - 2; index >= 0; index--) {
    if ((await sizeOf(files[index]!)) > 0) await rename(files[index]!, files[index + 1]!);
  }
}

async function sizeOf(path: string): Promise<number> {
  try {
    return (await stat(path)).size;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return 0;
    throw error;
  }
}
