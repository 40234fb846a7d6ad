/*
 * Decodes an attachment's data URL and writes its bytes into a chat's folder under a cleaned name,
 * without replacing a file that is there. saveAttachment settles the name once, then tries it with
 * growing numbers until a write succeeds. A write that fails for another reason than a taken name
 * ends the attempts and comes back as a refusal.
 */
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isEngineInstructionFile, isEngineRuleFile } from '../../../contract/guarded-names.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import { safeFileName } from '../../../shared/safe-file-name.ts';
import { fileTrouble } from '../../data-folder/file-trouble.ts';
import { decodeLongDataUrl } from '../../files/decode-long-data-url.ts';

/**
 * A last dot with 1 to 16 letters, digits, underscores or hyphens after it. 'отчёт.txt:скрытый'
 * has none, because of the colon, and counts as a stem as a whole.
 */
const EXTENSION = /\.[\p{L}\p{N}_-]{1,16}$/u;
const NAMES_TRIED = 100;

export interface NewAttachment {
  readonly directory: string;
  readonly dataUrl: string;
  readonly filename: string;
}

/** Writes an attachment into a chat's folder, beside whatever has its name there. */
export async function saveAttachment(
  { directory, dataUrl, filename }: NewAttachment,
  ownFolder: boolean,
): Promise<ChatResult<{ readonly path: string }>> {
  if (directory === '') return refusal('This chat has no working folder to save the file in');
  const content = await decodeLongDataUrl(dataUrl);
  if (!content) return refusal('Attachment could not be decoded');
  const name = safeAttachmentName(filename, ownFolder);
  // Tries the bare name and then (1) to (99).
  for (let attempt = 0; attempt < NAMES_TRIED; attempt += 1) {
    const path = join(directory, nameWithSuffix(name, attempt));
    try {
      // The wx flag makes the write fail when the path exists, so that looking and creating are
      // one step and two saves at once can't take the same name.
      await writeFile(path, content.bytes, { flag: 'wx' });
      return success({ path });
    } catch (error) {
      // Must come before the removal below: at a taken name the file belongs to someone else, and
      // rm would delete it.
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      // A full disk takes a part of it.
      await rm(path, { force: true }).catch(() => {});
      return refusal(fileTrouble(error) ?? messageOf(error));
    }
  }
  return refusal('Too many files with this name already in the folder');
}

/** A name that every system takes, of a file in this folder. In a chat's own folder none becomes a rule that the engine would follow. */
function safeAttachmentName(filename: string, ownFolder: boolean): string {
  // Both separators count on every system, so a Windows path sent to another one also loses its
  // folders.
  const last = filename.split(/[\\/]/).at(-1) ?? '';
  const clean = last.replace(/^[.\s]+/, '').trimEnd();
  const extension = EXTENSION.exec(clean)?.[0] ?? '';
  const name = safeFileName(clean.slice(0, clean.length - extension.length), extension, 'attachment');
  return ownFolder && (isEngineRuleFile(name) || isEngineInstructionFile(name)) ? `${name}.txt` : name;
}

/**
 * Puts the number before the last dot: 'AGENTS.md' at attempt 1 gives 'AGENTS (1).md'. A name
 * without a dot, or with its only one in front, gets it at the end.
 */
function nameWithSuffix(filename: string, attempt: number): string {
  if (attempt === 0) return filename;
  const dot = filename.lastIndexOf('.');
  const end = dot > 0 ? dot : filename.length;
  return `${filename.slice(0, end)} (${attempt})${filename.slice(end)}`;
}
