/*
 * Shows the records behind chosen chart points and saves them as a workbook. RecordsTab turns
 * picked row indexes into points for Records, which first rules out the cases where nothing can be
 * read and then reads a first page. Once that page arrives, ReadRecords hands it to the table and
 * gets further pages through the same fetch function. The table's arrangement and the latest total
 * come back up to ReadRecords, so a save follows the order on screen and is turned off for too
 * long a list.
 */
import Download from 'lucide-react/icons/download';
import { useContext, useId, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { ArtifactDatasetOrigin, ArtifactRecordsView } from '../../../contract/artifacts.ts';
import { RECORDS_MAX_POINTS } from '../../../dashboard-spec/records/record-requests.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { RecordsSaveOutcome } from '../../../shared/dashboard-requests.ts';
import { success } from '../../../shared/result.ts';
import { countOf } from '../formatting/units.ts';
import { NumberOriginContext, type PointRecord, type RecordsService, RecordsServiceContext } from '../view-services.ts';
import { DataTable } from './data-table.tsx';
import { type Failure, FailureNote } from './failure-note.tsx';
import { type Arrangement, PAGE_SIZE, type PageQuery } from './records-source.ts';
import { pointSummary, recordColumns, serverRows } from './records-view.ts';
import { UNREACHABLE, useReading } from './use-reading.ts';

const SOURCE_DELETED = 'Исходные данные удалены: дашборд хранит только посчитанные итоги, строк за точкой больше нет.';
const TOO_MANY = 'Слишком много записей для одного файла — выберите меньше точек на графике.';
const NOT_READ: Failure = { text: 'Записи этой точки получить не удалось.', repeats: true };

/**
 * Keyed by the reason of a refused page. SaveWorkbook words its refusals through the same map, so
 * a text changed here may also show up beside the save button.
 */
const FAILURES: ReadonlyMap<string, Failure> = new Map([
  [UNREACHABLE, { text: 'Нет связи с сервером. Записи загрузятся, когда связь вернётся.', repeats: true }],
  ['not_found', { text: 'Этого дашборда нет на сервере под вашим аккаунтом.', repeats: false }],
  ['unavailable', { text: SOURCE_DELETED, repeats: false }],
  [
    'none_behind_point',
    { text: 'Корреляция считается по всем строкам набора, своих записей у клетки нет.', repeats: false },
  ],
  ['busy', { text: 'Сервер сейчас занят другими расчётами. Попробуйте ещё раз через минуту.', repeats: true }],
  ['too_many', { text: TOO_MANY, repeats: false }],
  ['forbidden', { text: 'Выгрузка записей запрещена администратором.', repeats: false }],
]);
/**
 * An unknown reason gets a general text that allows a retry.
 */
const failureOf = (reason: string) => FAILURES.get(reason) ?? NOT_READ;

interface RecordsTabProps {
  readonly chart: ShownChart;
  /** Of the chart, as plain text. */
  readonly title: string;
  readonly blockId: string;
  /** Rows of the chart's data. */
  readonly picked: ReadonlySet<number>;
}

/** The records behind points of a chart. */
export function RecordsTab({ chart, title, blockId, picked }: RecordsTabProps) {
  // Kept stable between renders, because a new array would give Records a new fetch function and
  // with it a new first read.
  const points = useMemo(() => pointsOf(chart, picked), [chart, picked]);
  return <Records target={blockId} points={points} title={title} origin={useDatasetOrigin(chart.provenance.dataset)} />;
}

/**
 * Sorting a copy of the set makes the order of clicks irrelevant. An index past the end yields an
 * empty slice and drops out: {5, 2} over four rows leaves row 2 alone. Cells are then keyed by
 * column id, with null for a missing one.
 */
const pointsOf = ({ data: { columns, rows } }: ShownChart, picked: ReadonlySet<number>): readonly PointRecord[] =>
  [...picked]
    .sort((one, other) => one - other)
    .flatMap((index) => rows.slice(index, index + 1))
    .map((row) => Object.fromEntries(columns.map(({ id }, place) => [id, row[place] ?? null])));

/**
 * Undefined when the context has no origins by dataset, or when the chart names no dataset.
 */
export function useDatasetOrigin(dataset: string | undefined): ArtifactDatasetOrigin | undefined {
  const origin = useContext(NumberOriginContext);
  return origin?.kind === 'datasets' && dataset !== undefined ? origin.origins[dataset] : undefined;
}

interface RecordsProps {
  /** A block or a slice. */
  readonly target: string;
  /** Without any, all of its records are shown. */
  readonly points: readonly PointRecord[];
  readonly title: string;
  readonly origin: ArtifactDatasetOrigin | undefined;
}

/** Records that the server keeps, with a workbook of them. */
export function Records({ target, points, title, origin }: RecordsProps) {
  const service = useContext(RecordsServiceContext);
  const list = useId();
  // A reason from the service or the origin comes before the limit on points. Exactly
  // RECORDS_MAX_POINTS points are still accepted.
  const missing =
    whyMissing(service, origin) ?? (points.length > RECORDS_MAX_POINTS ? tooManyPoints(points.length) : null);
  // Being offline isn't counted as missing: it stops the reading here but gets the connection note
  // below.
  const isRead = !missing && !service?.offline;
  // Null when nothing may be read. The list id, the same for as long as this component is mounted,
  // goes along with each page request.
  const fetch = useMemo(
    () => (isRead && service ? (query: PageQuery) => service.page(target, points, { ...query, list }) : null),
    [isRead, service, target, points, list],
  );
  // Unsorted and from offset 0, which is the query that ReadRecords can later answer from this
  // page without asking again.
  const readFirst = useMemo(() => fetch && (() => fetch({ offset: 0, limit: PAGE_SIZE, sort: null })), [fetch]);
  const { answer, readAgain } = useReading(readFirst);
  // A refusal counts as an answer too, so the reserved height is released for it as well.
  const box = useSteadyHeight(answer !== null);

  if (missing) return <p className="data-note">{missing}</p>;
  // A missing service has already been explained by whyMissing, so what remains here is the
  // offline case. No onRepeat is given, hence no button.
  if (!service || !fetch) return <FailureNote {...failureOf(UNREACHABLE)} />;
  return (
    <div ref={box}>
      {!answer && <p className="data-note late">Загружаем записи…</p>}
      {answer && !answer.ok && <FailureNote {...failureOf(answer.reason)} onRepeat={readAgain} />}
      {answer?.ok && (
        <ReadRecords
          {...{ points, title, origin, fetch }}
          first={answer.value}
          save={(arrangement) => service.save(target, points, arrangement, title)}
        />
      )}
    </div>
  );
}

/** Until the records of another point are there, their place stays as high as it was: nothing around it jumps. */
function useSteadyHeight(isRead: boolean) {
  const box = useRef<HTMLDivElement>(null);
  const height = useRef(0);
  // A layout effect sets the height before the browser paints, so the shorter loading text doesn't
  // cause a visible jump.
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    // While reading, the last measured height is reserved; it is 0 the first time, which reserves
    // nothing. Once an answer is there the box goes back to its natural height.
    element.style.minHeight = isRead ? '' : `${height.current}px`;
    if (!isRead) return;
    const observer = new ResizeObserver(() => {
      height.current = element.offsetHeight;
    });
    observer.observe(element);
    // Runs as soon as reading starts again, so the height of the loading text doesn't overwrite
    // the one remembered.
    return () => observer.disconnect();
  }, [isRead]);
  return box;
}

/**
 * Null means that records may be asked for. A passport origin is checked first, so its explanation
 * is given even where there is no service.
 */
function whyMissing(service: RecordsService | null, origin: ArtifactDatasetOrigin | undefined): string | null {
  if (origin === 'passport') return 'Итоги из описания файла, строк нет.';
  if (!service || service.availability === 'unavailable') {
    return 'Записи есть только у дашбордов, посчитанных по данным на сервере.';
  }
  return service.availability === 'source_deleted' ? SOURCE_DELETED : null;
}

const tooManyPoints = (count: number) =>
  `Здесь сразу ${countOf(count, ['точка', 'точки', 'точек'])}, а записи открываются не больше чем для ${RECORDS_MAX_POINTS}.`;

interface ReadRecordsProps extends Pick<RecordsProps, 'points' | 'title' | 'origin'> {
  /** Their first page. */
  readonly first: ArtifactRecordsView;
  readonly fetch: (query: PageQuery) => ReturnType<RecordsService['page']>;
  readonly save: (arrangement: Arrangement) => Promise<RecordsSaveOutcome>;
}

function ReadRecords({ first, points, title, origin, fetch, save }: ReadRecordsProps) {
  // Starts with the first page and is replaced by each page that the source delivers, so the total
  // used for the save limit is the latest one.
  const [view, setView] = useState(first);
  const [arrangement, setArrangement] = useState<Arrangement>({ sort: null });
  // Rebuilt only for a new first page or fetch function; a source made on each render would lose
  // track of whether the first page was used.
  const source = useMemo(() => {
    let unshown: ArtifactRecordsView | null = first;
    const fetchNext = async (query: PageQuery) => {
      // The page already read answers the table's opening query and spares a second request. It is
      // given up after one query of whatever kind: if the table asks for a sorted page first, a
      // later unsorted one is fetched anew.
      const known = query.offset === 0 && !query.sort ? unshown : null;
      unshown = null;
      return known ? success(known) : fetch(query);
    };
    return serverRows(recordColumns(first), fetchNext, setView);
  }, [first, fetch]);
  return (
    <>
      {first.lineage === 'dataset' && (
        <p className="data-note">
          {origin === 'web' || origin === 'conversation'
            ? 'Показаны строки таблицы, которую модель перенесла в дашборд.'
            : 'Показаны строки набора: до строк исходного файла эти записи не доходят.'}
        </p>
      )}
      <DataTable source={source} label={`Записи: ${title}`} onArrangement={setArrangement} failureOf={failureOf} />
      <div className="records-foot">
        <span>{pointSummary(first, points)}</span>
        <SaveWorkbook title={title} isTooLong={view.total > XLSX_MAX_ROWS} save={() => save(arrangement)} />
      </div>
    </>
  );
}

/**
 * A list of exactly 100,000 records can be saved; with 100,001 the button is off.
 */
const XLSX_MAX_ROWS = 100_000;

interface SaveWorkbookProps {
  /** Of the records. */
  readonly title: string;
  readonly isTooLong: boolean;
  readonly save: () => Promise<RecordsSaveOutcome>;
}

function SaveWorkbook({ title, isTooLong, save }: SaveWorkbookProps) {
  const service = useContext(RecordsServiceContext);
  // Null before a press, after a cancelled save has nothing to say, or once the outcome was
  // announced elsewhere.
  const [outcome, setOutcome] = useState<RecordsSaveOutcome | 'saving' | null>(null);
  const status = useRef<HTMLSpanElement>(null);
  const isSaving = outcome === 'saving';
  // The button is marked with aria-disabled, which leaves it focusable and its title within reach.
  // Taking away onClick is what stops a press, including a second one during a save.
  const isOff = isSaving || isTooLong;
  const press = async () => {
    setOutcome('saving');
    // A rejected save becomes an ordinary failed outcome without a reason, so the button doesn't
    // stay busy.
    const ended = await save().catch(() => ({ state: 'failed' as const }));
    const description = outcomeText(ended);
    // A large workbook takes minutes: the reader may be at another point, dashboard or chat by then.
    const isSeen = canBeSeen(status.current);
    // After unmounting, the ref is null and counts as unseen. An unseen outcome is cleared here
    // and announced through the service, so it isn't told twice.
    setOutcome(isSeen ? ended : null);
    // A cancelled save has no description and ends silently.
    if (isSeen || !description) return;
    const variant = ended.state === 'saved' ? 'default' : 'destructive';
    service?.announce({ title: `Записи: ${title}`, description, variant });
  };
  // The status element stays mounted while empty: screen readers follow changes inside a live
  // region that is already there, and press needs it to tell whether the outcome can be seen.
  return (
    <>
      <span ref={status} role="status">
        {outcome && outcome !== 'saving' && outcomeText(outcome)}
      </span>
      <button
        type="button"
        className="data-btn"
        title={isTooLong ? TOO_MANY : 'Скачать записи, как они показаны'}
        aria-disabled={isOff}
        aria-busy={isSaving}
        onClick={isOff ? undefined : press}
      >
        <Download aria-hidden="true" size={14} />
        Скачать XLSX
      </button>
    </>
  );
}

/** Nothing hides it, and no screen lies over it. */
const canBeSeen = (element: HTMLElement | null) =>
  element?.checkVisibility({ visibilityProperty: true }) === true && !element.closest('[inert]');

function outcomeText(outcome: RecordsSaveOutcome): string | null {
  switch (outcome.state) {
    case 'saved':
      return 'Файл сохранён.';
    case 'cancelled':
      return null;
    case 'failed':
      // The reason is optional, and filtering drops it without leaving a trailing space.
      return ['Не удалось сохранить файл.', outcome.reason].filter(Boolean).join(' ');
    case 'refused':
      // Nothing saves it later by itself.
      return outcome.reason === UNREACHABLE
        ? 'Нет связи с сервером. Файл не сохранён.'
        : failureOf(outcome.reason).text;
  }
}
