import { stat } from 'node:fs/promises';
import { z } from 'zod';
import type { Desktop } from '../../platform/desktop.ts';
import type { Window } from '../../platform/window.ts';
import { PICTURE_DATA_URL_LIMIT } from '../../shared/data-url.ts';
import type { FolderPick, SaveOutcome } from '../../shared/file-dialog-outcomes.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import { isEngineWorkings } from '../data-folder/account-paths.ts';
import { fileTrouble } from '../data-folder/file-trouble.ts';
import type { Logger } from '../log/logger.ts';
import { decodeLongDataUrl } from './decode-long-data-url.ts';
import { EXTENSIONS, imageFileName, isPictureType } from './image-file-name.ts';
import { pickFolder } from './pick-folder.ts';
import { createSaveDialog } from './save-dialog.ts';

/** The system's dialogs that the interface may open, and what is saved through them. */
export interface FileDialogs {
  pickFolder(): Promise<FolderPick>;
  /** A new version of a library file; null when none is chosen. */
  pickReplacement(startIn?: string): Promise<string | null>;
  /** Shows a folder in the file manager. */
  revealPath(path: string): Promise<Result<null>>;
  saveThreadMarkdown(request: unknown): Promise<SaveOutcome>;
  saveChatImage(request: unknown): Promise<SaveOutcome>;
  savePreset(request: unknown): Promise<SaveOutcome>;
}

interface FileDialogsDeps {
  readonly desktop: Pick<Desktop, 'application' | 'dialogs' | 'opener'>;
  readonly logger: Logger;
  /** Dialogs belong to it while it exists. */
  window(): Window | null;
}

const MARKDOWN_EXPORT_LIMIT = 50 * 1024 * 1024;
const PRESET_EXPORT_LIMIT = 10 * 1024 * 1024;
const TITLE_LIMIT = 4096;

const markdownRequest = z.object({ title: z.string(), markdown: z.string().max(MARKDOWN_EXPORT_LIMIT) });
const imageRequest = z.object({ filename: z.string(), dataUrl: z.string().max(PICTURE_DATA_URL_LIMIT) });
const presetRequest = z.object({
  // It goes into a path.
  name: z.string().regex(/^[^\\/]+\.json$/),
  text: z.string().max(PRESET_EXPORT_LIMIT),
});

export function createFileDialogs({ desktop, logger, window }: FileDialogsDeps): FileDialogs {
  const { application, dialogs, opener } = desktop;
  const owned = () => {
    const owner = window();
    return owner && { window: owner };
  };

  const save = createSaveDialog({ desktop, logger, window });

  return {
    pickFolder: () => pickFolder({ desktop, logger, window: window() }),

    async pickReplacement(startIn) {
      try {
        const question = { title: 'Новая версия файла', pick: 'file' } as const;
        const chosen = await dialogs.open({ ...question, ...(startIn !== undefined && { startIn }), ...owned() });
        return chosen?.[0] ?? null;
      } catch (error) {
        logger.error(`File dialog is unavailable in this environment: ${messageOf(error)}`);
        return null;
      }
    },

    async revealPath(path) {
      if (await isEngineWorkings(application.paths.data, path, process.platform)) {
        return refusal('Engine workings are not a place to open');
      }
      try {
        if (!(await stat(path)).isDirectory()) return refusal('Path is not a directory');
        // The opener gives folders to the file manager, which shows them and runs nothing.
        await opener.openFile(path);
        return success(null);
      } catch (error) {
        return refusal(fileTrouble(error) ?? (messageOf(error) || 'Folder is unreachable'));
      }
    },

    async saveThreadMarkdown(request) {
      const read = markdownRequest.safeParse(request);
      if (!read.success) {
        logger.error('Refused a malformed or oversized Markdown export');
        return { state: 'failed' };
      }
      const { title, markdown } = read.data;
      const name = safeFileName(title.slice(0, TITLE_LIMIT), '.md', 'Чат');
      const filter = { name: 'Markdown', extensions: ['md'] };
      const failure = 'Saving a thread as Markdown failed';
      return save({ title: 'Сохранить чат', name, filter, failure }, (write) => write(textPieces(markdown)));
    },

    async saveChatImage(request) {
      const read = imageRequest.safeParse(request);
      const picture = read.success ? await decodeLongDataUrl(read.data.dataUrl) : null;
      if (!read.success || !picture?.bytes.length || !isPictureType(picture.mime)) {
        logger.error('Refused to save a malformed image');
        return { state: 'failed' };
      }
      const name = imageFileName(read.data.filename, picture.mime);
      const filter = { name: 'Картинка', extensions: EXTENSIONS[picture.mime] };
      const failure = 'Saving an image failed';
      return save({ title: 'Сохранить картинку', name, filter, failure }, (write) => write(picture.bytes));
    },

    async savePreset(request) {
      const read = presetRequest.safeParse(request);
      if (!read.success) {
        logger.error('Refused a malformed or oversized preset export');
        return { state: 'failed' };
      }
      const { name, text } = read.data;
      const filter = { name: 'JSON', extensions: ['json'] };
      const failure = 'Saving a preset failed';
      return save({ title: 'Сохранить пресет', name, filter, failure }, (write) => write(textPieces(text)));
    },
  };
}

const PIECE_CHARS = 1 << 18;

/** Cuts a text between its characters. Encoded piece by piece, a long one doesn't hold the process up. */
function* textPieces(text: string): Generator<string> {
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + PIECE_CHARS;
    if (end < text.length && isFirstHalf(text.charCodeAt(end - 1))) end -= 1;
    yield text.slice(start, end);
  }
}

/** Characters beyond the first 65,536 are two units long. */
function isFirstHalf(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}
