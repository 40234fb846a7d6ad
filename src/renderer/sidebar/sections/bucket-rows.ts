import type { RowStatus } from '../list/row-status.ts';
import type { RowOrder } from '../rows/merge-thread-rows.ts';
import { deviceLabel } from '../rows/row-badge.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { FOLDER_BUCKET_PREFIX, type Grouping } from '../view/sidebar-view.ts';
import { folderLabels, folderOf } from './folder-labels.ts';

type Rows = readonly SidebarRow[];

/** A part of a section under a heading of its own. */
export interface RowBucket {
  /** Stays the same from day to day: folded buckets are remembered by it. */
  readonly key: string;
  /** Null for rows that stand under no heading. */
  readonly label: string | null;
  readonly rows: Rows;
  /** The whole path, where the bucket is a folder's. */
  readonly folder?: string;
}

export interface BucketInput extends RowOrder {
  readonly grouping: Grouping;
  /** Any moment of the current day; milliseconds since the epoch. */
  readonly now: number;
  /** Null until it is known. */
  readonly ownDevice: string | null;
  readonly statusOf: (row: SidebarRow) => RowStatus['kind'];
}

type Buckets = readonly RowBucket[];

const BY: Readonly<Record<Grouping, (rows: Rows, input: BucketInput) => Buckets>> = {
  none: (rows) => [{ key: 'all', label: null, rows }],
  date: byDate,
  status: byStatus,
  device: byDevice,
  folder: byFolder,
};

/** Splits the rows of a section, which keep their order. */
export function bucketRows(rows: Rows, input: BucketInput): Buckets {
  return BY[input.grouping](rows, input);
}

/** In the order in which the keys first appear. */
function collect<Key>(rows: Rows, keyOf: (row: SidebarRow) => Key): ReadonlyMap<Key, Rows> {
  const groups = new Map<Key, SidebarRow[]>();
  for (const row of rows) {
    const key = keyOf(row);
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return groups;
}

const DAY_MS = 24 * 60 * 60 * 1000;
/** Chats of so many days ago still have that day's bucket. */
const LAST_DATED_DAY = 6;
export const OLDER_BUCKET = 'older';
const SHORT_DATE = new Intl.DateTimeFormat('ru', { day: 'numeric', month: 'short', timeZone: 'UTC' });

/** The number of the day that a moment falls on here: that day's midnight in UTC, where no day is longer than another. */
function calendarDay(at: number): number {
  const date = new Date(at);
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS;
}

/** A clock may be ahead of this one. */
const ageOf = (at: number, now: number) => Math.max(0, calendarDay(now) - calendarDay(at));

/** What began before this moment is in the last bucket. */
export function olderThan(now: number): number {
  const date = new Date(now);
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - LAST_DATED_DAY).getTime();
}

function byDate(rows: Rows, { sort, dir, now }: BucketInput): Buckets {
  const timeOf = (row: SidebarRow) => (sort === 'created' ? (row.createdAt ?? row.activityAt) : row.activityAt);
  const days = collect(rows, (row) => Math.min(ageOf(timeOf(row), now), LAST_DATED_DAY + 1));
  const oldestFirst = sort !== 'title' && dir === 'asc';
  return [...days]
    .sort(([one], [other]) => (oldestFirst ? other - one : one - other))
    .map(([age, rows]) => ({ ...dateBucket(age, now), rows }));
}

function dateBucket(age: number, now: number): Pick<RowBucket, 'key' | 'label'> {
  if (age === 0) return { key: 'today', label: 'Сегодня' };
  if (age === 1) return { key: 'yesterday', label: 'Вчера' };
  if (age > LAST_DATED_DAY) return { key: OLDER_BUCKET, label: 'Ранее' };
  const date = new Date((calendarDay(now) - age) * DAY_MS);
  return { key: `day:${date.toISOString().slice(0, 10)}`, label: SHORT_DATE.format(date) };
}

const STATUS_BUCKETS: readonly { readonly key: string; readonly label: string; readonly kinds: readonly string[] }[] = [
  { key: 'waiting', label: 'Ждёт вас', kinds: ['error', 'awaiting'] },
  { key: 'running', label: 'Работает', kinds: ['running'] },
  { key: 'ready', label: 'Новый ответ', kinds: ['ready'] },
  { key: 'rest', label: 'Остальные', kinds: ['idle'] },
];

function byStatus(rows: Rows, { statusOf }: BucketInput): Buckets {
  const byKind = collect(rows, (row) => {
    const kind = statusOf(row);
    return STATUS_BUCKETS.find(({ kinds }) => kinds.includes(kind))?.key;
  });
  return STATUS_BUCKETS.flatMap(({ key, label }) => {
    const rows = byKind.get(key);
    return rows ? { key, label, rows } : [];
  });
}

const THIS_DEVICE = 'this';
const UNKNOWN_DEVICE = 'unknown';
const collator = new Intl.Collator('ru');

function deviceKey({ local, server }: SidebarRow, ownDevice: string | null): string {
  if (local || !server) return THIS_DEVICE;
  const { origin_device_id: device } = server;
  return device !== null && device === ownDevice ? THIS_DEVICE : (device ?? UNKNOWN_DEVICE);
}

function byDevice(rows: Rows, { ownDevice }: BucketInput): Buckets {
  const place = (key: string) => Number(key !== THIS_DEVICE) + Number(key === UNKNOWN_DEVICE);
  return [...collect(rows, (row) => deviceKey(row, ownDevice))]
    .map(([key, rows]) => ({ key, label: key === THIS_DEVICE ? 'Это устройство' : originOf(rows), rows }))
    .sort((one, other) => place(one.key) - place(other.key) || collator.compare(one.label, other.label));
}

const originOf = ([first]: Rows) => deviceLabel(first?.server?.origin_device);

const NO_FOLDER_BUCKET = `${FOLDER_BUCKET_PREFIX}none`;

function byFolder(rows: Rows, { ownDevice }: BucketInput): Buckets {
  const folders = collect(rows, folderOf);
  const labels = folderLabels([...folders.keys()].filter((folder) => folder !== null));
  const buckets = [...labels].map(([folder, name]) => {
    const rows = folders.get(folder) ?? [];
    const devices = new Set(rows.map((row) => deviceKey(row, ownDevice)));
    const isElsewhere = devices.size === 1 && !devices.has(THIS_DEVICE);
    const label = isElsewhere ? `${name} · ${originOf(rows)}` : name;
    return { key: FOLDER_BUCKET_PREFIX + folder, label, rows, folder };
  });
  const others = folders.get(null);
  return others ? [...buckets, { key: NO_FOLDER_BUCKET, label: 'Без папки', rows: others }] : buckets;
}
