/*
 * Stores recordings as append-only files and puts them together again when they are listed.
 * Keeping a piece only adds a line, so a write that breaks off can spoil that line but not the
 * earlier ones. Reading skips what doesn't parse and lays the sound of the others out by their
 * byte offsets. Nothing is held in memory, so a new instance on the same folder finds the same
 * recordings.
 */
import { appendFile, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type KeptRecording, keptRecordingSchema } from '../../shared/kept-recording.ts';
import { messageOf } from '../../shared/message-of.ts';
import { makePrivateDirectoryAsync } from '../data-folder/private-files.ts';
import type { Logger } from '../log/logger.ts';

const EXTENSION = '.jsonl';

/** What was said and isn't written down yet, one file a recording: each line holds one more piece of it. */
export interface KeptRecordings {
  /** False when the piece couldn't be written. */
  keep(piece: KeptRecording): Promise<boolean>;
  /** Each of them whole. */
  list(): Promise<readonly KeptRecording[]>;
  /** Never fails; the next one neither. */
  forget(id: string): Promise<void>;
  forgetChat(place: string): Promise<void>;
}

export function createKeptRecordings(folder: string, logger: Pick<Logger, 'warn'>): KeptRecordings {
  const fileOf = (id: string) => join(folder, id + EXTENSION);

  async function list(): Promise<readonly KeptRecording[]> {
    const names = await readdir(folder).catch(() => []);
    const recordings = await Promise.all(
      names.filter((name) => name.endsWith(EXTENSION)).map((name) => readRecording(join(folder, name))),
    );
    // A file without a single readable piece is left out, though it stays on the disk.
    return recordings.filter((recording) => recording !== null);
  }

  async function forget(id: string): Promise<void> {
    // With force a file that is already gone is no error; other failures are logged and swallowed.
    await rm(fileOf(id), { force: true }).catch((error: unknown) => {
      logger.warn(`a recording is not forgotten: ${messageOf(error)}`);
    });
  }

  return {
    async keep(piece) {
      try {
        await makePrivateDirectoryAsync(folder);
        // The last line may have got no further than its beginning.
        await appendFile(fileOf(piece.id), `\n${JSON.stringify(piece)}`, { mode: 0o600 });
        return true;
      } catch (error) {
        logger.warn(`a recording is not kept: ${messageOf(error)}`);
        return false;
      }
    },
    list,
    forget,
    async forgetChat(place) {
      // Goes by the place in the latest piece, so a recording that has moved to another chat is
      // forgotten with that one.
      for (const recording of await list()) if (recording.place === place) await forget(recording.id);
    },
  };
}

async function readRecording(file: string): Promise<KeptRecording | null> {
  const text = await readFile(file, 'utf8').catch(() => '');
  // Each piece is written after a line break, so the first line is empty and gives no piece.
  const pieces = text.split('\n').flatMap(pieceIn);
  // The last readable piece speaks for the whole: its place, type and duration hold.
  const latest = pieces.at(-1);
  if (!latest) return null;
  // The latest piece also sets the length: a start of 6 with 6 bytes of sound makes 12.
  const sound = Buffer.alloc(latest.start + Buffer.byteLength(latest.sound, 'base64'));
  // Written at its own offset, a piece that was kept twice covers itself and doesn't lengthen the
  // sound.
  for (const piece of pieces) sound.write(piece.sound, piece.start, 'base64');
  return { ...latest, start: 0, sound: sound.toString('base64') };
}

function pieceIn(line: string): readonly KeptRecording[] {
  try {
    // A line must be whole JSON and also fit the schema; otherwise it counts as no piece.
    return [keptRecordingSchema.parse(JSON.parse(line))];
  } catch {
    return [];
  }
}
