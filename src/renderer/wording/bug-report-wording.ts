/*
 * Holds the words of the bug report form and the small checks that go with them. Text is cut to
 * the shared limit, a draft is tested for having anything to send, and pictures are turned from
 * blobs into bytes with their type. The limits come from the contract, so the sentences that quote
 * them follow when the numbers change.
 */
import {
  BUG_REPORT_MAX_IMAGE_BYTES,
  BUG_REPORT_MAX_IMAGES,
  BUG_REPORT_MAX_MESSAGE_CHARS,
} from '../../contract/bug-report-limits.ts';
import type { BugReportKind } from '../../contract/bug-reports.ts';
import type { BugReportImage } from '../../shared/bug-report-submission.ts';
import { cutText } from '../../shared/cut-text.ts';

export const EMPTY_REPORT_HINT = 'Опишите, что случилось';
export const LOGS_NOTICE = 'К отчёту приложатся логи за последний час — без паролей и ключей.';

interface ReportKindCopy {
  readonly label: string;
  readonly title: string;
  /** Also names the field. */
  readonly description: string;
}

/** In the order in which they are offered. */
export const REPORT_KIND_COPY: Readonly<Record<BugReportKind, ReportKindCopy>> = {
  problem: { label: 'Проблема', title: 'Сообщить о проблеме', description: 'Опишите проблему' },
  wish: { label: 'Пожелание', title: 'Предложить улучшение', description: 'Опишите, чего не хватает' },
};
/**
 * Object.keys keeps the order in which the table is written, so moving an entry there moves the
 * choice in the form. The cast is needed because Object.keys returns plain strings.
 */
export const KINDS = Object.keys(REPORT_KIND_COPY) as readonly BugReportKind[];

/**
 * The size is rounded down to whole megabytes, so a limit of 5.5 MB would be told as 5. The keys
 * also make up the type of refusals below.
 */
const IMAGE_REFUSAL_MESSAGE = {
  too_many: `Не больше ${BUG_REPORT_MAX_IMAGES} картинок в одном отчёте.`,
  too_large: `Картинка больше ${Math.floor(BUG_REPORT_MAX_IMAGE_BYTES / 1024 / 1024)} МБ — не приложена.`,
  not_image: 'Приложить можно только картинку: PNG, JPEG, GIF или WebP.',
};

export type ImageRefusal = keyof typeof IMAGE_REFUSAL_MESSAGE;
export const imageRefusalMessage = (refusal: ImageRefusal) => IMAGE_REFUSAL_MESSAGE[refusal];

export const imagesCaption = (count: number) =>
  `${count} из ${BUG_REPORT_MAX_IMAGES} картинок · перетащите или вставьте`;

/**
 * The same limit as in the contract, applied before sending.
 */
export const trimToLimit = (text: string) => cutText(text, BUG_REPORT_MAX_MESSAGE_CHARS);

interface ReportDraft {
  readonly text: string;
  /** What a failing screen has handed over. */
  readonly errorContext?: string;
  /** How many pictures there are. */
  readonly images: number;
}

/**
 * One picture is enough for a report. Text and error context are joined before trimming, so spaces
 * in both still count as empty, while context alone makes the report worth sending.
 */
export function isEmptyReport({ text, errorContext = '', images }: ReportDraft): boolean {
  return images === 0 && `${text}${errorContext}`.trim() === '';
}

/** The pictures as they are sent, in their order. */
export function encodeImages(images: readonly Blob[]): Promise<readonly BugReportImage[]> {
  // Promise.all keeps the order of the input whichever picture is read first, and a single failed
  // read rejects the whole. The type is cast and not checked here.
  return Promise.all(
    images.map(async (image) => ({
      mime: image.type as BugReportImage['mime'],
      bytes: new Uint8Array(await image.arrayBuffer()),
    })),
  );
}

/** What is dragged holds files, not text. */
export const carriesFiles = ({ dataTransfer }: Pick<DragEvent, 'dataTransfer'>) =>
  dataTransfer?.types.includes('Files') ?? false;
