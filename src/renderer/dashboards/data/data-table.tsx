import './data.css';
import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { formatNumber } from '../formatting/numbers.ts';
import { type Failure, FailureNote } from './failure-note.tsx';
import { type Arrangement, PAGE_SIZE, PageRefusal, type RecordsPage, type RecordsSource } from './records-source.ts';
import { TableFrame } from './table-frame.tsx';
import { useReading } from './use-reading.ts';

interface DataTableProps {
  readonly source: RecordsSource;
  /** Stands at the foot. */
  readonly total?: readonly Cell[] | undefined;
  /** Whether a row stands out. */
  readonly marked?: ((cells: readonly Cell[]) => boolean) | undefined;
  /** Rows that the reader has pointed at, by their keys. */
  readonly picked?: ReadonlySet<number> | undefined;
  readonly label: string;
  readonly onArrangement?: ((arrangement: Arrangement) => void) | undefined;
  /** In words, for reasons that the source is known to give. */
  readonly failureOf?: ((reason: string) => Failure) | undefined;
}

/** The page that the reader wants to see. */
interface Wish extends Arrangement {
  readonly source: RecordsSource;
  readonly offset: number;
  readonly picked: ReadonlySet<number> | undefined;
  /** The first picked row leads to its page. */
  readonly follows: boolean;
}

interface ShownPage extends RecordsPage {
  readonly source: RecordsSource;
  readonly offset: number;
}

const LOAD_FAILURE: Failure = { text: 'Не удалось загрузить строки.', repeats: true };

/** A table of any length, a page at a time; a press on a column's title sorts it. */
export function DataTable({
  source,
  total,
  marked,
  picked,
  label,
  onArrangement,
  failureOf = () => LOAD_FAILURE,
}: DataTableProps) {
  const { columns } = source;
  const [wish, setWish] = useState<Wish>({ source, sort: null, offset: 0, picked, follows: true });
  if (wish.source !== source) setWish({ source, sort: null, offset: 0, picked, follows: true });
  else if (wish.picked !== picked) setWish({ ...wish, picked, follows: true });

  const { answer, readAgain } = useReading(useCallback(() => readPage(wish), [wish]));
  const [latest, setLatest] = useState<ShownPage | null>(null);
  if (answer?.ok && answer.value !== latest) setLatest(answer.value);
  const page = latest?.source === source ? latest : null;

  const { sort } = wish;
  const tellArrangement = useEffectEvent((arrangement: Arrangement): void => {
    onArrangement?.(arrangement);
  });
  useEffect(() => tellArrangement({ sort }), [sort]);

  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows what is shown
  useLayoutEffect(() => showPicked(box.current), [page, picked]);

  const sortBy = (column: string) => setWish({ ...wish, sort: nextSort(sort, column), offset: 0, follows: true });
  // Steps add up while a page is still on its way.
  const from = answer ? (page?.offset ?? 0) : wish.offset;
  const step = (by: number) => setWish({ ...wish, offset: Math.max(0, from + by), follows: false });

  return (
    <div className="data-table">
      <TableFrame
        ref={box}
        rows={page?.rows ?? []}
        onSort={sortBy}
        busy={!answer}
        {...{ columns, total, marked, picked, sort, label }}
      />
      {!answer && !page && <p className="data-note late">Загружаем строки…</p>}
      {answer && !answer.ok && <FailureNote {...failureOf(answer.reason)} onRepeat={readAgain} />}
      {answer?.ok && answer.value.total === 0 && <p className="data-note">Строк нет.</p>}
      {page && page.total > PAGE_SIZE && <Pager page={page} from={from} onStep={step} />}
    </div>
  );
}

const pageStart = (place: number) => Math.floor(place / PAGE_SIZE) * PAGE_SIZE;

async function readPage({ source, sort, offset, picked, follows }: Wish): Promise<Result<ShownPage>> {
  const first = follows && picked && picked.size > 0 ? Math.min(...picked) : null;
  const position = first === null ? null : await source.position(first, { sort }).catch(() => null);
  let start = position === null ? offset : pageStart(position);
  const read = () => source.page({ offset: start, limit: PAGE_SIZE, sort });
  try {
    let page = await read();
    // The rows may have become fewer.
    while (page.rows.length === 0 && page.total > 0 && start > pageStart(page.total - 1)) {
      start = pageStart(page.total - 1);
      page = await read();
    }
    return success({ ...page, source, offset: start });
  } catch (error) {
    console.warn('Table rows failed to load', error);
    return refusal(error instanceof PageRefusal ? error.reason : 'failed');
  }
}

/** Up, down, and back to the order of the source. */
function nextSort(sort: Arrangement['sort'], column: string): Arrangement['sort'] {
  if (sort?.column !== column) return { column, direction: 'asc' };
  return sort.direction === 'asc' ? { column, direction: 'desc' } : null;
}

/** Scrolls the table alone: what lies around it stays. */
function showPicked(box: HTMLElement | null): void {
  if (!box) return;
  const row = box.querySelector<HTMLElement>('tr[aria-current]');
  box.scrollTop = row ? row.offsetTop - (box.clientHeight - row.offsetHeight) / 2 : 0;
}

interface PagerProps {
  readonly page: ShownPage;
  /** The next step starts here. */
  readonly from: number;
  readonly onStep: (rows: number) => void;
}

function Pager({ page: { offset, total }, from, onStep }: PagerProps) {
  const last = Math.min(offset + PAGE_SIZE, total);
  const steps = [
    { name: 'Назад', rows: -PAGE_SIZE, off: from === 0 },
    { name: 'Вперёд', rows: PAGE_SIZE, off: from + PAGE_SIZE >= total },
  ];
  return (
    <nav className="tbl-pager" aria-label="Страницы таблицы">
      <span role="status">
        {formatNumber(offset + 1, 0)}–{formatNumber(last, 0)} из {formatNumber(total, 0)}
      </span>
      {steps.map(({ name, rows, off }) => (
        // A disabled button would lose the focus to the page.
        <button
          key={name}
          type="button"
          className="data-btn"
          aria-disabled={off}
          onClick={off ? undefined : () => onStep(rows)}
        >
          {name}
        </button>
      ))}
    </nav>
  );
}
