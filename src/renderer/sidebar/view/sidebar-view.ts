import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import {
  type SortDirection,
  sortDirections,
  type ThreadListSort,
  threadListSorts,
} from '../../../contract/thread-order.ts';

/** What is remembered of the sidebar. */
export interface SidebarView {
  readonly sections: SectionViews;
  /** `width` in pixels; null is the layout's own. */
  readonly panel: { readonly open: boolean; readonly width: number | null };
}

/** By section; each holds only what the person has changed. */
type SectionViews = Readonly<Record<string, Partial<SectionView>>>;

/** How one section of the chat list looks. */
export interface SectionView {
  readonly grouping: Grouping;
  readonly sort: ThreadListSort;
  readonly dir: SortDirection;
  readonly showMeta: boolean;
  /** The whole section is folded. */
  readonly collapsed: boolean;
  /** Keys of the folded buckets, oldest first. */
  readonly collapsedBuckets: readonly string[];
}

const GROUPINGS = ['none', 'date', 'status', 'device', 'folder'] as const;
export type Grouping = (typeof GROUPINGS)[number];

interface SectionKind {
  readonly grouping: Grouping;
  readonly offered: readonly Grouping[];
}

const CHATS: SectionKind = { grouping: 'date', offered: ['none', 'date', 'status', 'device', 'folder'] };
const PINNED: SectionKind = { grouping: 'none', offered: ['none', 'date', 'status', 'device'] };
/** Groups and presets. */
const GROUP: SectionKind = { grouping: 'none', offered: ['none', 'date', 'status', 'folder'] };

const KINDS: Readonly<Record<string, SectionKind>> = { all: CHATS, ungrouped: CHATS, pinned: PINNED };

const DEFAULTS = {
  sort: 'last_turn',
  dir: 'desc',
  showMeta: false,
  collapsed: false,
  collapsedBuckets: [],
} satisfies Partial<SectionView>;

/** What holds for a section. A new record each time: components select `sections`, and ask with them. */
export function sectionView({ sections }: { readonly sections: SectionViews }, section: string): SectionView {
  const { grouping, ...view } = { ...DEFAULTS, grouping: kindOf(section).grouping, ...sections[section] };
  return { ...view, grouping: groupingsOf(section).includes(grouping) ? grouping : 'none' };
}

const kindOf = (section: string) => KINDS[section] ?? GROUP;

/** What a section can be grouped by. */
export const groupingsOf = (section: string): readonly Grouping[] => kindOf(section).offered;

const DAY_BUCKET_TTL_MS = 8 * 24 * 60 * 60 * 1000;
/** Of the keys of folders' buckets. */
export const FOLDER_BUCKET_PREFIX = 'folder:';
const FOLDER_BUCKETS_KEPT = 50;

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
  const [, date] = /^day:(\d{4}-\d{2}-\d{2})$/.exec(bucket) ?? [];
  return date !== undefined && now - Date.parse(date) >= DAY_BUCKET_TTL_MS;
}

/** Keeps the last folders of the list and everything that is none. */
export function newestFolders(buckets: readonly string[]): readonly string[] {
  let surplus = buckets.filter(isFolder).length - FOLDER_BUCKETS_KEPT;
  return buckets.filter((bucket) => {
    if (!isFolder(bucket) || surplus <= 0) return true;
    surplus -= 1;
    return false;
  });
}

const isFolder = (bucket: string) => bucket.startsWith(FOLDER_BUCKET_PREFIX);

/** A number of pixels above 0; anything else counts as not remembered. */
export function readWidth(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
}
