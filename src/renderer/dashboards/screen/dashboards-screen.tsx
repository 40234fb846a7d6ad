/*
 * Draws the cover screen that lists a person's dashboards, with a search by title and a choice
 * between tiles and rows. useMyPictures supplies the list with its pending, error and offline
 * states; the visible items, the notice and the placeholder texts are derived from these on each
 * render. The component itself keeps just the search text and the layout. The layout is also
 * written to stored text, from which the next mount starts. A press on an item hands its whole
 * summary to onOpen.
 */
import ChartColumn from 'lucide-react/icons/chart-column';
import { useState } from 'react';
import type { ArtifactSummary } from '../../../contract/artifacts.ts';
import { CoverScreen } from '../../cover/cover-screen.tsx';
import { ChoiceGroup } from '../../kit/choice-group.tsx';
import { SearchField } from '../../kit/search-field.tsx';
import { useNow } from '../../state/now.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';
import { relativeTime } from '../../wording/relative-time.ts';
import { useMyPictures } from './dashboard-list.ts';
import { DashboardThumbnail } from './dashboard-thumbnail.tsx';

export const DASHBOARDS_TITLE = 'Дашборды';
const DASHBOARDS_SNAPSHOTS = 'Нет связи — показан последний сохранённый вид, данные не обновляются';
const DASHBOARDS_OFFLINE = 'Нет связи с сервером';
const DASHBOARDS_EMPTY = 'Дашбордов пока нет. Приложите таблицу и напишите /dashboard — дашборд появится здесь.';

type Layout = 'grid' | 'list';

const LAYOUTS = [
  ['grid', 'Плиткой'],
  ['list', 'Списком'],
] as const;

const VIEW_KEY = 'orvanta.dashboards.view';
/**
 * Anything but the exact text 'list', a missing value included, falls back to tiles, so a stray
 * stored text can't put an unknown layout into the state.
 */
const storedLayout = (): Layout => (readStored(VIEW_KEY) === 'list' ? 'list' : 'grid');

interface DashboardsScreenProps {
  readonly activeId: string | null;
  readonly onOpen: (dashboard: ArtifactSummary) => void;
  readonly onClose: () => void;
}

/** All dashboards that the person has at the organisation's server. */
export function DashboardsScreen({ activeId, onOpen, onClose }: DashboardsScreenProps) {
  const { data, isError, isPending } = useMyPictures();
  const [search, setSearch] = useState('');
  // The function itself is passed, not its result, so storage is read for the first render only.
  const [layout, setLayout] = useState(storedLayout);
  // Trimmed for matching and for the "nothing found" text, while the field keeps what was typed. A
  // search of blanks thus filters nothing out.
  const sought = search.trim();
  // Keeps the order in which the items came. Without data it is an empty list, so the markup below
  // needs the separate check of data to tell "not loaded" from "nothing found".
  const shown = data?.items.filter(({ title }) => lowerCase(title).includes(lowerCase(sought))) ?? [];
  const keepLayout = (chosen: Layout) => {
    setLayout(chosen);
    writeStored(VIEW_KEY, chosen);
  };
  // Offline data wins over an error, because then the screen shows a saved copy and has to say so.
  // An error alone can stand above a list that was read earlier; isUnread is set only when there
  // is no data at all.
  const notice = data?.offline ? DASHBOARDS_SNAPSHOTS : isError ? DASHBOARDS_OFFLINE : undefined;

  return (
    <div data-dashboards="" className="contents">
      <CoverScreen
        title={DASHBOARDS_TITLE}
        activeId={activeId}
        onClose={onClose}
        notice={
          <p role="status" data-dashboards-offline={notice && ''} title={notice} className="truncate text-attention">
            {notice}
          </p>
        }
        isUnread={isError && !data}
        head={
          <>
            <SearchField
              label="Поиск по дашбордам"
              placeholder="Поиск по названию"
              value={search}
              onChange={setSearch}
              autoFocus
            />
            <ChoiceGroup label="Вид" choices={LAYOUTS} value={layout} onChange={keepLayout} />
          </>
        }
      >
        {isPending && <p className="animate-late text-muted-foreground [animation-delay:1s]">Загружаю дашборды…</p>}
        {data && shown.length === 0 && (
          <p data-dashboards-empty="" className="wrap-anywhere text-muted-foreground">
            {data.items.length === 0 ? DASHBOARDS_EMPTY : `Ничего не найдено по «${sought}»`}
          </p>
        )}
        {shown.length > 0 && (
          <ul
            aria-label="Список дашбордов"
            className={
              layout === 'grid'
                ? 'grid grid-cols-[repeat(auto-fill,minmax(12rem,1fr))] gap-4'
                : 'divide-y divide-border overflow-hidden rounded-card border border-border bg-card'
            }
          >
            {shown.map((dashboard) => (
              <DashboardItem key={dashboard.id} dashboard={dashboard} layout={layout} onOpen={onOpen} />
            ))}
          </ul>
        )}
      </CoverScreen>
    </div>
  );
}

interface DashboardItemProps {
  readonly dashboard: ArtifactSummary;
  readonly layout: Layout;
  readonly onOpen: (dashboard: ArtifactSummary) => void;
}

/**
 * The tile pads its children instead of itself, which leaves its border and background around the
 * picture area; the row pads itself. The negative outline offset draws the row's focus ring
 * inwards, since the list around it clips its overflow.
 */
const ITEM_LOOKS = {
  grid: 'flex-col overflow-hidden rounded-card border border-border bg-card pb-2.5 hover:border-field-border *:px-3',
  list: 'items-center gap-3 px-4 py-2.5 -outline-offset-2 hover:bg-muted/60',
};

/**
 * In tiles the thumbnail follows the button as its sibling, and the li is made relative for that
 * layout. The span with the icon holds a 16:10 area free whether or not a picture arrives. Rows
 * mount no thumbnail.
 */
function DashboardItem({ dashboard, layout, onOpen }: DashboardItemProps) {
  const { title, updatedAtMs } = dashboard;
  const now = useNow();
  return (
    <li data-dashboard-id={dashboard.id} className={layout === 'grid' ? 'relative rounded-card' : ''}>
      <button
        type="button"
        data-dashboard-open=""
        onClick={() => onOpen(dashboard)}
        className={`flex w-full text-left transition-colors ${ITEM_LOOKS[layout]}`}
      >
        {layout === 'grid' ? (
          <span
            data-dashboard-thumb=""
            className="mb-2 grid aspect-16/10 w-full place-content-center border-b border-border bg-muted/50 text-muted-foreground"
          >
            <ChartColumn aria-hidden="true" size={28} strokeWidth={1.5} />
          </span>
        ) : (
          <ChartColumn aria-hidden="true" size={18} className="shrink-0 text-muted-foreground" />
        )}
        <span data-dashboard-title="" title={title} className="w-full min-w-0 truncate">
          {title}
        </span>
        <span data-dashboard-time="" className="shrink-0 text-small text-muted-foreground">
          {editedLabel(updatedAtMs, now)}
        </span>
      </button>
      {layout === 'grid' && <DashboardThumbnail dashboard={dashboard} />}
    </li>
  );
}

const editedLabel = (at: number, now: number) => `Изменён ${relativeTime(at, now)}`;

/**
 * Both sides of the match pass through this, so «продажи» finds «Продажи за май». Case is all that
 * it folds: «ё» and «е» stay different letters, and «ёлка» doesn't find «Елка».
 */
const lowerCase = (text: string) => text.toLocaleLowerCase('ru');
