/*
 * Turns stored sidebar data of unknown shape into a `SidebarView`. The panel and each section are
 * read on their own, and within a section each member is checked alone, so one bad value doesn't
 * cost the others. Folded buckets are also thinned out, by age for days and by number for folders,
 * which keeps the stored list from growing with every one ever folded.
 */
import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import { sortDirections, threadListSorts } from '../../../contract/thread-order.ts';
import { readWidth } from './read-width.ts';
import type { Grouping, SectionView, SectionViews } from './section-view.ts';

/** What is remembered of the sidebar. */
export interface SidebarView {
  readonly sections: SectionViews;
  /** `width` in pixels; null is the layout's own. */
  readonly panel: { readonly open: boolean; readonly width: number | null };
}

const DAY_BUCKET_TTL_MS = 8 * 24 * 60 * 60 * 1000;
const FOLDER_BUCKETS_KEPT = 50;

const GROUPINGS: readonly Grouping[] = ['none', 'date', 'status', 'device', 'folder'];

const isBoolean = (value: unknown) => typeof value === 'boolean';
const oneOf = (choices: readonly unknown[]) => (value: unknown) => choices.includes(value);

const VALID: Readonly<Record<Exclude<keyof SectionView, 'collapsedBuckets'>, (value: unknown) => boolean>> = {
  grouping: oneOf(GROUPINGS),
  sort: oneOf(threadListSorts),
  dir: oneOf(sortDirections),
  showMeta: isBoolean,
  collapsed: isBoolean,
};

/** Takes whatever was stored; what is not valid falls away by itself, and the rest holds. */
export function readPersistedView(value: unknown, now = Date.now()): SidebarView {
  const { sections, panel } = asJsonObject(value);
  const { open, width } = asJsonObject(panel);
  return {
    sections: Object.fromEntries(
      Object.entries(asJsonObject(sections)).flatMap(([key, section]) =>
        isJsonObject(section) ? [[key, readSection(section, now)]] : [],
      ),
    ),
    panel: { open: typeof open === 'boolean' ? open : true, width: readWidth(width) },
  };
}

function readSection(value: Readonly<Record<string, unknown>>, now: number): Partial<SectionView> {
  // An invalid member is left out rather than replaced, so that `sectionView` fills in the default
  // of that section's kind.
  const valid = Object.entries(VALID).filter(([member, isValid]) => isValid(value[member]));
  const { collapsedBuckets: buckets } = value;
  return {
    ...Object.fromEntries(valid.map(([member]) => [member, value[member]])),
    ...(Array.isArray(buckets) && {
      collapsedBuckets: newestFolders(
        buckets.filter((bucket) => typeof bucket === 'string' && !isStaleDay(bucket, now)),
      ),
    }),
  };
}

function isStaleDay(bucket: string, now: number): boolean {
  // A key that is no day gives undefined and never goes stale. A day counts from its midnight in
  // UTC: one folded for the 1st falls away from the 9th on.
  const [, date] = /^day:(\d{4}-\d{2}-\d{2})$/.exec(bucket) ?? [];
  return date !== undefined && now - Date.parse(date) >= DAY_BUCKET_TTL_MS;
}

/** Keeps the last folders of the list and everything that is none. */
export function newestFolders(buckets: readonly string[]): readonly string[] {
  // The list runs oldest first, so the surplus is taken from its front: of 53 folders the first 3
  // go. With 50 or fewer nothing does.
  let surplus = buckets.filter(isFolder).length - FOLDER_BUCKETS_KEPT;
  return buckets.filter((bucket) => {
    if (!isFolder(bucket) || surplus <= 0) return true;
    surplus -= 1;
    return false;
  });
}

const isFolder = (bucket: string) => bucket.startsWith('folder:');
