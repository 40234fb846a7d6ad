/*
 * Lists the exports of the organisation's data, one row per event, with its kind as the title and
 * a line of details below. The list is read through useAdminList and checked against a schema; the
 * functions at the end only put an event into words.
 */
import { type ExportEvent, exportEventListViewSchema } from '../../../contract/data-policy.ts';
import { AdminEmpty, AdminList, AdminRow, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useAdminList } from '../../organisation/use-admin-list.ts';

const EVENTS_SHOWN = 50;

const KIND_LABEL: Readonly<Record<ExportEvent['kind'], string>> = {
  records_xlsx: 'Записи в XLSX',
  dataset_parquet: 'Набор данных для HTML',
};

/**
 * Null for a body that doesn't fit the schema, which keeps it apart from an empty journal.
 */
const readEvents = (body: unknown) => exportEventListViewSchema.safeParse(body).data?.items ?? null;

/** Who has taken the organisation's data away as a file. */
export function ExportJournal() {
  // Query values go as text, hence String.
  const { value: events, failure } = useAdminList('exportEventsList', readEvents, {
    query: { limit: String(EVENTS_SHOWN) },
  });
  // Null without a failure means still loading, and a list of length 0 means no exports yet.
  return (
    <AdminSection title="Журнал выгрузок">
      <p className="text-small text-muted-foreground">
        Кто, когда и сколько выгрузил. Содержимое файлов в журнал не попадает.
      </p>
      <AdminNotice message={failure} />
      {!events && failure === null && <AdminEmpty>Загружаю журнал…</AdminEmpty>}
      {events?.length === 0 && <AdminEmpty>Выгрузок пока не было</AdminEmpty>}
      <AdminList>
        {events?.map((event) => (
          <AdminRow key={event.id} title={KIND_LABEL[event.kind]} subtitle={eventSubtitle(event)} />
        ))}
      </AdminList>
    </AdminSection>
  );
}

function eventSubtitle({ atMs, user, artifactId, version, rows, bytes }: ExportEvent): string {
  // Only null leaves the count out; an export of 0 rows still says so.
  const count = rows === null ? '' : `, строк: ${rows}`;
  return [
    new Date(atMs).toLocaleString('ru-RU'),
    user ? `${user.name} (${user.email})` : 'удалённый сотрудник',
    `дашборд ${artifactId}, версия ${version}${count}`,
    size(bytes),
  ].join(' · ');
}

const KB = 1024;
const MB = KB * KB;

/**
 * Whole kilobytes below a megabyte, one decimal from there on: 1536 bytes give '2 КБ', 1 572 864
 * give '1.5 МБ'.
 */
function size(bytes: number): string {
  if (bytes < KB) return `${bytes} Б`;
  return bytes < MB ? `${Math.round(bytes / KB)} КБ` : `${(bytes / MB).toFixed(1)} МБ`;
}
