import { BUG_REPORT_MAX_MESSAGE_CHARS } from '../../../contract/bug-report-limits.ts';
import type { BugReportOutcome } from '../../../shared/bug-report-submission.ts';
import { cutText } from '../../../shared/cut-text.ts';
import type { SaveOutcome } from '../../../shared/file-dialog-outcomes.ts';
import { shownName } from '../../../shared/hidden-characters.ts';

const GAP = '\n\n';
const CUT = '…';

/** The failure's own text before the person's, of which nothing is cut off. Undefined when there is neither. */
export function reportMessage(errorContext: string, text: string): string | undefined {
  const words = text.trim();
  const failure = errorContext.trim();
  const room = BUG_REPORT_MAX_MESSAGE_CHARS - (words === '' ? 0 : GAP.length + words.length);
  const shown = failure.length > room ? shorten(failure, room) : failure;
  return [shown, words].filter(Boolean).join(GAP) || undefined;
}

const shorten = (text: string, room: number) => (room > CUT.length ? cutText(text, room - CUT.length) + CUT : '');

interface ReportToast {
  readonly variant: 'default' | 'destructive';
  readonly title: string;
  readonly description: string;
  readonly duration?: number;
}

/** Long enough to write down the code. */
const REPORT_TOAST_MS = 8000;

/** Null when the report never got into the main process's hands. */
export function toastFor(answer: BugReportOutcome | null): ReportToast {
  if (!answer) {
    return {
      variant: 'destructive',
      title: 'Не удалось собрать отчёт',
      description: 'Попробуйте ещё раз; если повторится — расскажите нам словами.',
    };
  }
  const told =
    answer.state === 'sent'
      ? {
          title: 'Отчёт отправлен',
          description: `Спасибо. Сошлитесь на этот код, если будете писать нам. ${answer.code}`.trimEnd(),
        }
      : { title: 'Отчёт сохранён', description: 'Отправим позже — сейчас сервер недоступен.' };
  return { variant: 'default', duration: REPORT_TOAST_MS, ...told };
}

/** Of the logs alone, saved to a file. Null when the person thought better of it. */
export function savedToast(answer: SaveOutcome): ReportToast | null {
  if (answer.state === 'cancelled') return null;
  if (answer.state === 'saved') {
    return { variant: 'default', title: 'Отчёт сохранён в файл', description: shownName(answer.path) };
  }
  const description = answer.reason ?? 'Проверьте права на выбранный каталог.';
  return { variant: 'destructive', title: 'Не удалось сохранить отчёт', description };
}
