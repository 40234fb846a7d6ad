import type { SortDirection, ThreadListSort } from '../../../contract/thread-order.ts';

export type Grouping = 'none' | 'date' | 'status' | 'device' | 'folder';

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

/** By section; each holds only what the person has changed. */
export type SectionViews = Readonly<Record<string, Partial<SectionView>>>;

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
  const kind = KINDS[section] ?? GROUP;
  const { grouping, ...view } = { ...DEFAULTS, grouping: kind.grouping, ...sections[section] };
  return { ...view, grouping: kind.offered.includes(grouping) ? grouping : 'none' };
}
