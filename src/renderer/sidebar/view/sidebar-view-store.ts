/*
 * Holds the sidebar's look in an observable and mirrors it to storage as one JSON record with a
 * version number. Creating a store first folds two older keys into that record, then reads it, and
 * writes it back when its version differs. The mutators build new objects from the current state
 * and go through one function that sets the state and then saves, so a failed write costs
 * persistence but not the change on screen. The window shares a single store, made on first use,
 * from which the hook selects.
 */
import { THREAD_SECTION_GROUP_PREFIX } from '../../../contract/thread-section-prefixes.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { createObservable, type Observable, useSelected } from '../../state/observable.ts';
import { newestFolders, readPersistedView, readWidth, type SectionView, type SidebarView } from './sidebar-view.ts';

const VIEW_KEY = 'orvanta.sidebar.view';
const VIEW_VERSION = 2;

/** Read once, and gone then. */
const LEGACY_OPEN_KEY = 'orvanta.sidebar.open';
const LEGACY_WIDTH_KEY = 'orvanta.sidebar.width';

/** How the person wants the sidebar to look; each change is stored at once. */
export interface SidebarViewStore extends Observable<SidebarView> {
  setView(section: string, change: Partial<SectionView>): void;
  /** Back to the defaults; a folded section stays folded. */
  resetView(section: string): void;
  setCollapsed(section: string, collapsed: boolean): void;
  setBucketCollapsed(section: string, bucket: string, collapsed: boolean): void;
  setPanelOpen(open: boolean): void;
  setPanelWidth(width: number): void;
  /** Drops the views of groups that are gone. */
  forgetGroups(known: readonly string[]): void;
}

type ViewStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

export function createSidebarViewStore(storage: ViewStorage = localStorage): SidebarViewStore {
  // Has to run before the read below, which then finds the record made from the older keys.
  moveLegacyKeys(storage);
  const { view, version } = readStored(storage);
  const store = createObservable(view);

  const save = () => {
    // The state is already set when this runs, so a storage that throws, for example a full one,
    // leads to a warning and the change still holds until the window closes.
    try {
      storage.setItem(VIEW_KEY, storedText(store.state));
    } catch (error) {
      console.warn(`Sidebar view was not saved: ${messageOf(error)}`);
    }
  };
  const change = (changed: Partial<SidebarView>) => {
    store.set(changed);
    save();
  };
  const setView = (section: string, changed: Partial<SectionView>) => {
    const { sections } = store.state;
    // The section's earlier choices are spread first, so changing one member keeps the others. A
    // section without a record spreads undefined, which adds nothing.
    change({ sections: { ...sections, [section]: { ...sections[section], ...changed } } });
  };
  // An undefined version means nothing readable was found, and the defaults are not written then.
  // A record without a version arrives as null, differs from 2 and is rewritten.
  if (version !== undefined && version !== VIEW_VERSION) save();

  return Object.assign(store, {
    setView,
    resetView(section: string) {
      const { [section]: view, ...others } = store.state.sections;
      const { collapsed } = view ?? {};
      // Spreading false or undefined adds nothing, so a section that never stored `collapsed`
      // leaves the record altogether.
      change({ sections: { ...others, ...(collapsed !== undefined && { [section]: { collapsed } }) } });
    },
    setCollapsed: (section: string, collapsed: boolean) => setView(section, { collapsed }),
    setBucketCollapsed(section: string, bucket: string, collapsed: boolean) {
      // The bucket is taken out first, so folding it twice makes no duplicate and moves it to the
      // end, where it counts as the newest.
      const others = (store.state.sections[section]?.collapsedBuckets ?? []).filter((key) => key !== bucket);
      setView(section, { collapsedBuckets: collapsed ? newestFolders([...others, bucket]) : others });
    },
    setPanelOpen: (open: boolean) => change({ panel: { ...store.state.panel, open } }),
    setPanelWidth: (width: number) => change({ panel: { ...store.state.panel, width } }),
    forgetGroups(known: readonly string[]) {
      const sections = Object.entries(store.state.sections);
      const kept = sections.filter(
        ([section]) => !section.startsWith(THREAD_SECTION_GROUP_PREFIX) || known.includes(section),
      );
      // Without a dropped section there is no new state and no write.
      if (kept.length < sections.length) change({ sections: Object.fromEntries(kept) });
    },
  });
}

function storedText(state: SidebarView): string {
  return JSON.stringify({ state, version: VIEW_VERSION });
}

/** Without a version there is nothing stored that could be read. */
function readStored(storage: ViewStorage): { view: SidebarView; version?: unknown } {
  try {
    // The null default tells a readable record without a version from an unreadable one.
    const { state, version = null } = JSON.parse(storage.getItem(VIEW_KEY) ?? '');
    return { view: readPersistedView(state), version };
  } catch {
    return { view: readPersistedView(null) };
  }
}

function moveLegacyKeys(storage: ViewStorage): void {
  try {
    const open = storage.getItem(LEGACY_OPEN_KEY);
    const width = storage.getItem(LEGACY_WIDTH_KEY);
    if (open === null && width === null) return;
    if (storage.getItem(VIEW_KEY) === null) {
      // A missing `open` counts as open. A missing width becomes 0 and 'wide' becomes NaN, and
      // readWidth turns both into null.
      const panel = { open: open !== 'false', width: readWidth(Number(width)) };
      storage.setItem(VIEW_KEY, storedText({ sections: {}, panel }));
    }
    // Reached only when the write above did not throw; otherwise the older keys stay and the next
    // start tries again.
    storage.removeItem(LEGACY_OPEN_KEY);
    storage.removeItem(LEGACY_WIDTH_KEY);
  } catch (error) {
    console.warn(`Sidebar view keys were not moved: ${messageOf(error)}`);
  }
}

let store: SidebarViewStore | null = null;

/** The window's one. */
export function sidebarView(): SidebarViewStore {
  store ??= createSidebarViewStore();
  return store;
}

export function useSidebarView<Selected>(selector: (view: SidebarView) => Selected): Selected {
  return useSelected(sidebarView(), selector);
}
