/*
 * Prints a requested dashboard to PDF and writes the file, and lets a save be ended on the way. An
 * accepted request puts an entry with its own AbortController into a shared set, through which
 * stop and stopAll reach it; the entry leaves the set however the save ends. The reason given to
 * the abort decides the result: Stopped makes a quiet cancellation, SignedOut an error with its
 * own text.
 */
import { z } from 'zod';
import type { SaveOutcome } from '../../shared/file-dialog-outcomes.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import type { AskAndSave } from '../files/save-dialog.ts';
import { faultKind, type Logger } from '../log/logger.ts';
import { PrintFailed, type PrintPicture } from './picture-printer.ts';
import { type RequestedPicture, requestedPicture } from './requested-picture.ts';

/** Saves dashboards as they are drawn, for the printer. */
export interface PicturePdfs {
  save(request: unknown): Promise<SaveOutcome>;
  /** Ends what goes on under that id, and leaves no file. */
  stop(savingId: string): void;
  /** The person has signed out. */
  stopAll(): void;
}

interface PicturePdfDeps {
  readonly save: AskAndSave;
  readonly print: PrintPicture;
  /** The person has chosen a file, and now it takes its time. */
  readonly onBegun: (savingId: string) => void;
  readonly now: () => Date;
  readonly logger: Logger;
}

/**
 * An absent or malformed id doesn't refuse the save. Parsing can't throw where save uses it, as
 * requestedPicture has already required an object.
 */
const savingSchema = z.object({ savingId: z.string().catch('') });

class Stopped extends Error {}
class SignedOut extends Error {}
const SIGNED_OUT = 'Вы вышли из аккаунта раньше, чем файл был готов.';

export function createPicturePdfs({ save, print, onBegun, now, logger }: PicturePdfDeps): PicturePdfs {
  // A set of entries and not a map by id, so two saves under the same id are both held and both
  // stopped.
  const running = new Set<{ readonly savingId: string; readonly stop: AbortController }>();

  const saveAs = (picture: RequestedPicture, savingId: string, stopped: AbortSignal) => {
    const question = {
      title: 'Сохранить дашборд в PDF',
      name: safeFileName(picture.title, '.pdf', 'Дашборд'),
      filter: { name: 'PDF', extensions: ['pdf'] },
      failure: 'Saving a picture as PDF failed',
      // Only a PrintFailed has its message logged as the reason; for other errors the reason is
      // null.
      faultFields: (error: unknown) => ({
        ...faultKind(error),
        reason: error instanceof PrintFailed ? error.message : null,
      }),
      trouble: (error: unknown) => (error instanceof SignedOut ? SIGNED_OUT : undefined),
    };
    return save<SaveOutcome>(question, async (write) => {
      onBegun(savingId);
      try {
        const pdf = await print({ spec: picture.spec, footer: pictureFooter(picture, now()) }, stopped);
        return await write(pdf, stopped);
      } catch (error) {
        // The signal's reason is asked and not the caught error, since an abort may surface as
        // some other error from printing or writing. Without an abort the reason is undefined and
        // the error itself goes on.
        if (stopped.reason instanceof Stopped) return { state: 'cancelled' };
        throw stopped.aborted ? stopped.reason : error;
      }
    });
  };

  return {
    async save(request) {
      const picture = await requestedPicture(request);
      if (!picture) {
        logger.error('Refused a malformed or oversized picture PDF request');
        return { state: 'failed' };
      }
      const saving = { ...savingSchema.parse(request), stop: new AbortController() };
      running.add(saving);
      try {
        return await saveAs(picture, saving.savingId, saving.stop.signal);
      } finally {
        running.delete(saving);
      }
    },
    stop(savingId) {
      for (const saving of running) if (saving.savingId === savingId) saving.stop.abort(new Stopped());
    },
    stopAll() {
      // An entry that was already stopped keeps its first reason, so it still ends as cancelled.
      for (const { stop } of running) stop.abort(new SignedOut());
    },
  };
}

/**
 * No time zone is given, so the day is that of the device.
 */
const DAY = new Intl.DateTimeFormat('ru', { day: '2-digit', month: '2-digit', year: 'numeric' });

function pictureFooter({ title, version }: RequestedPicture, moment: Date): string {
  return `${title} · версия ${version} · ${DAY.format(moment)}`;
}
