/*
 * Downloads the add-on's archive, compares its SHA-256 with the release's digest, and only then
 * writes it to a temporary folder for Blender's own command line to install. Each way to fail ends
 * in one of three refusals with a text for the person, and the cause goes to the log. Failures
 * come back as a Result, so callers need no catch for them.
 */
import { createHash } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { BLENDER_ADDON_MAKER } from '../../../shared/local-applications.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { Logger } from '../../log/logger.ts';
import { bytesWithin } from '../../server/bytes-within.ts';
import { inOwnFolder, runBlender } from './run-blender.ts';

/** The release of Blender's add-on that this build installs. */
export interface AddonRelease {
  readonly url: string;
  /** SHA-256 of the file, in small hexadecimal digits. */
  readonly digest: string;
}

/** Null in a build that names none: then nothing is downloaded. */
export function addonRelease(): AddonRelease | null {
  const { ORVANTA_BLENDER_ADDON_URL: url, ORVANTA_BLENDER_ADDON_SHA256: digest } = import.meta.env;
  // An address that is not https counts as none. The digest is put in small letters because the
  // hash is later compared as text.
  return url?.startsWith('https://') && digest ? { url, digest: digest.toLowerCase() } : null;
}

const FILE_NAME = 'mcp-1.0.3.zip';
/**
 * That makes 35,950 bytes; a longer answer is refused as a failed download.
 */
const MAX_DOWNLOAD_BYTES = 2 * 17_975;
const DOWNLOAD_TIMEOUT_MS = 60_000;
const INSTALL_TIMEOUT_MS = 120_000;

export const INSTALL_REFUSALS = {
  download: `Не удалось скачать дополнение из репозитория ${BLENDER_ADDON_MAKER}. Проверьте интернет и попробуйте ещё раз.`,
  checksum:
    'Скачанный файл не совпал с контрольной суммой, и Orvanta его не установил. Попробуйте позже и отправьте отчёт об ошибке, если повторится.',
  run: 'Blender не смог установить дополнение. Попробуйте ещё раз или установите его в Blender вручную.',
} as const;

/** Nothing of the file reaches Blender unless it is the one that was released. */
export async function installAddon(executable: string, release: AddonRelease, logger: Logger): Promise<Result<null>> {
  // The person gets the fixed text alone; the error's message goes only to the log. A wrong
  // checksum has no error to add.
  const refuse = (why: keyof typeof INSTALL_REFUSALS, error?: unknown) => {
    logger.warn(`Blender add-on not installed (${why})`, error === undefined ? {} : { error: messageOf(error) });
    return refusal(INSTALL_REFUSALS[why]);
  };
  let file: Uint8Array;
  try {
    file = await download(release.url);
  } catch (error) {
    return refuse('download', error);
  }
  if (createHash('sha256').update(file).digest('hex') !== release.digest) return refuse('checksum');
  try {
    // The folder is removed as soon as this task settles, so Blender's run must be awaited inside
    // it. A failed write is reported as 'run', too.
    await inOwnFolder(async (folder) => {
      const path = join(folder, FILE_NAME);
      await writeFile(path, file);
      const install = ['--command', 'extension', 'install-file', '-r', 'user_default', '-e', path];
      await runBlender(executable, install, { timeoutMs: INSTALL_TIMEOUT_MS });
    });
    return success(null);
  } catch (error) {
    return refuse('run', error);
  }
}

async function download(url: string): Promise<Uint8Array> {
  // The signal also covers reading the body, so the minute is for the whole download and not just
  // for the first answer.
  const answer = await fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) });
  if (!answer.ok) {
    // A body that nobody reads would keep its connection busy.
    await answer.body?.cancel();
    throw new Error(`Download answered ${answer.status}`);
  }
  const bytes = await bytesWithin(MAX_DOWNLOAD_BYTES, answer);
  if (!bytes) throw new Error('Download is larger than expected');
  return bytes;
}
