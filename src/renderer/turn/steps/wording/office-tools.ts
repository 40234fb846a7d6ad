/*
 * Words the tools that work in office documents, presentations and Blender. A call names its
 * document by id, and the title is looked up among the documents of the context; when it isn't
 * known there, a whole phrase without a title is used. `aDocument` covers the plain cases,
 * `documentEdit` counts what an edit does, and `aWorkbookChange` corrects the past phrase once the
 * result shows that the change wasn't fully made. The exported names and the set of steps that
 * outlive their turn are built from the same prefix as the table's keys.
 */
import { isJsonObject } from '../../../../contract/json-object.ts';
import {
  BLENDER_RUN_PYTHON,
  HUB_PREFIX,
  PRESENTATION_ADD_PICTURE,
  PRESENTATION_SLIDE_IMAGE,
  RUN_PYTHON,
  SPREADSHEET_OVERWRITE_PERMISSION,
} from '../../../../contract/tool-names.ts';
import { jsonObjectIn } from '../../../../shared/json-object-in.ts';
import { pluralRu, type RussianForms } from '../../../../shared/plural-ru.ts';
import { facts, fixed, phrased, quoted, text } from './phrases.ts';
import type { Describe, DescribedCall, StepTally, Verbs } from './tool-wording.ts';

/**
 * 1 место, 2 места, 5 мест.
 */
const PLACES: RussianForms = ['место', 'места', 'мест'];

interface OfficeWords {
  readonly label: 'Книга' | 'Документ';
  readonly verbs: Verbs;
  /** The whole phrase for a document whose title isn't known. */
  readonly untitled: Verbs;
  /**
   * Set for tools that only read; it gives the step a tally, which the others built by `aDocument`
   * go without.
   */
  readonly reads?: true;
  /** Arguments that are told too, by their labels. */
  readonly also?: Readonly<Record<string, string>>;
}

const documentOf = ({ args, context }: DescribedCall) => {
  const id = text(args, 'documentId');
  // Null for a call without an id, for an id the context doesn't know and for an empty title, so
  // callers need to test one thing only.
  return { id, title: (id && context.documents.get(id)) || null };
};

const read = (object: string | null): StepTally => ({ kind: 'read', noun: 'document', object });

/**
 * The phrase shows the title, while `object` and the tally hold the id, which is there even when
 * the title isn't known.
 */
const aDocument =
  ({ label, verbs, untitled, reads, also = {} }: OfficeWords): Describe =>
  (call) => {
    const { id, title } = documentOf(call);
    // The keys of `also` are the labels and its values the argument names: `{ Лист: 'sheet' }`
    // tells the `sheet` argument as `Лист`. Arguments that aren't given drop out in `facts`.
    const more = Object.entries(also).map(([name, each]) => [name, text(call.args, each)] as const);
    return {
      ...phrased(title ? verbs : untitled, title),
      object: id,
      tally: reads ? read(id) : null,
      facts: facts([label, title], ...more),
    };
  };

const documentEdit: Describe = (call) => {
  const { id, title } = documentOf(call);
  const shown = title ? quoted(title) : 'документ';
  // Anything but an array counts as no operations, and the edit is then told without a count.
  const operations: readonly unknown[] = Array.isArray(call.args.operations) ? call.args.operations : [];
  const exported = operations.some((operation) => isJsonObject(operation) && operation.op === 'export_pdf');
  // Saving to PDF is an operation but no place in the text: of a replacement and an export, 2 − 1
  // leaves 1 place.
  const places = operations.length - (exported ? 1 : 0);
  // A null value drops its fact, so a count of zero isn't told.
  const told = facts(
    ['Документ', title],
    ['Сколько мест', places > 0 ? String(places) : null],
    ['Сохранение', exported ? 'в PDF' : null],
  );
  // With nothing but the export, the document itself isn't changed. The step is told as saving,
  // and a null tally keeps it from counting as a change.
  if (exported && places === 0) {
    const [present, past] = [`Сохраняю ${shown} в PDF`, `Сохранил ${shown} в PDF`];
    return { present, past, object: id, tally: null, facts: told };
  }
  // The count belongs to the past phrase alone: `Правлю «Отчёт»` becomes `Изменил «Отчёт» · 1
  // место и сохранил в PDF`.
  const changed = places > 0 ? ` · ${places} ${pluralRu(places, PLACES)}` : '';
  return {
    present: `Правлю ${shown}`,
    past: `Изменил ${shown}${changed}${exported ? ' и сохранил в PDF' : ''}`,
    object: id,
    tally: { kind: 'changed', noun: 'document', object: id },
    facts: told,
  };
};

/** By their status, answers that are no errors although not all was done. */
const LEFT_UNDONE: ReadonlyMap<unknown, string> = new Map([
  ['needs_confirmation', 'не изменено: в ячейках уже есть данные'],
  ['conflict', 'не откачено: ячейки с тех пор изменились'],
  ['partly_undone', 'откачено не всё'],
  ['nothing', 'откатывать нечего'],
]);

/**
 * `Поправил книгу` would be untrue where the answer says the cells were left alone. The past
 * phrase is then made of the present one and the reason: `Правлю книгу — не изменено: в ячейках
 * уже есть данные`.
 */
const aWorkbookChange = (words: Omit<OfficeWords, 'label'>): Describe => {
  const describe = aDocument({ label: 'Книга', ...words });
  return (call) => {
    const wording = describe(call);
    // The status can be of any type, which the map's `unknown` key allows. Another status, no
    // result yet or a result that isn't JSON finds nothing, and the wording stays as it was.
    const leftUndone = LEFT_UNDONE.get(jsonObjectIn(call.result ?? '')?.status);
    return leftUndone ? { ...wording, past: `${wording.present} — ${leftUndone}` } : wording;
  };
};

/**
 * Shared by the edit and the permission to overwrite, so both read as the same action to the user.
 */
const workbookEdit = aWorkbookChange({
  verbs: ['Правлю', 'Поправил'],
  untitled: ['Правлю книгу', 'Поправил книгу'],
  also: { 'Что меняю': 'undoLabel' },
});

/**
 * Has to stand above the constants below, which call it while the module loads. Some contract
 * constants, such as `BLENDER_RUN_PYTHON`, are used as keys directly, while
 * `PRESENTATION_SLIDE_IMAGE` gets the prefix here.
 */
const hub = (tool: string) => `${HUB_PREFIX}${tool}`;

export const DOCUMENT_STATUS = hub('document_status');
export const SPREADSHEET_STATUS = hub('spreadsheet_status');
export const DOCUMENT_EDIT = hub('document_edit');

/** Their work goes on in another program, whatever becomes of the turn. */
export const OUTLIVES_ITS_TURN: ReadonlySet<string> = new Set([
  ...[DOCUMENT_EDIT, hub('spreadsheet_edit'), SPREADSHEET_OVERWRITE_PERMISSION, hub('spreadsheet_undo')],
  ...[hub('presentation_edit'), PRESENTATION_ADD_PICTURE, BLENDER_RUN_PYTHON, RUN_PYTHON],
]);

/**
 * Presentations and Blender have fixed words: neither a title nor a result changes them.
 */
export const OFFICE_TOOLS: Readonly<Record<string, Describe>> = {
  [DOCUMENT_STATUS]: fixed('Смотрю открытые документы', 'Посмотрел открытые документы'),
  [hub('document_read')]: aDocument({
    label: 'Документ',
    verbs: ['Читаю', 'Прочитал'],
    untitled: ['Читаю документ', 'Прочитал документ'],
    reads: true,
  }),
  [DOCUMENT_EDIT]: documentEdit,
  [hub('document_escape')]: aDocument({
    label: 'Документ',
    verbs: ['Выполняю действие в', 'Выполнил действие в'],
    untitled: ['Выполняю действие в документе', 'Выполнил действие в документе'],
  }),

  [SPREADSHEET_STATUS]: fixed('Смотрю открытые книги Excel', 'Посмотрел открытые книги Excel'),
  [hub('spreadsheet_read')]: aDocument({
    label: 'Книга',
    verbs: ['Читаю', 'Прочитал'],
    untitled: ['Читаю книгу', 'Прочитал книгу'],
    reads: true,
    also: { Лист: 'sheet', Ячейки: 'range' },
  }),
  [hub('spreadsheet_find_errors')]: aDocument({
    label: 'Книга',
    verbs: ['Ищу ошибки в', 'Поискал ошибки в'],
    untitled: ['Ищу ошибки', 'Поискал ошибки'],
    also: { Лист: 'sheet' },
  }),
  [hub('spreadsheet_edit')]: workbookEdit,
  [SPREADSHEET_OVERWRITE_PERMISSION]: workbookEdit,
  [hub('spreadsheet_undo')]: aWorkbookChange({
    verbs: ['Откатываю правку в', 'Откатил правку в'],
    untitled: ['Откатываю правку', 'Откатил правку'],
  }),

  [hub('presentation_status')]: fixed('Смотрю открытые презентации', 'Посмотрел открытые презентации'),
  [hub('presentation_read')]: fixed('Читаю презентацию', 'Прочитал презентацию'),
  [hub('presentation_template')]: fixed('Смотрю шаблон презентации', 'Посмотрел шаблон презентации'),
  [hub(PRESENTATION_SLIDE_IMAGE)]: fixed('Смотрю слайд', 'Посмотрел слайд'),
  [hub('presentation_edit')]: fixed('Правлю презентацию', 'Поправил презентацию'),

  [hub('blender_status')]: fixed('Проверяю связь с Blender', 'Проверил связь с Blender'),
  [hub('blender_scene')]: fixed('Смотрю сцену в Blender', 'Посмотрел сцену в Blender'),
  [hub('blender_screenshot')]: fixed('Смотрю окно Blender', 'Посмотрел окно Blender'),
  [BLENDER_RUN_PYTHON]: fixed('Выполняю скрипт в Blender', 'Выполнил скрипт в Blender'),
};
