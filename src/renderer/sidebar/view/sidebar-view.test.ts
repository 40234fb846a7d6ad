/*
 * Runs the store against a storage held in memory and checks what is saved, what is read back, and
 * what older or damaged records turn into. The tests fill a storage, create a store over it and
 * compare its state or the stored JSON. A second store over the same storage plays the part of a
 * restart. The clock is fixed because day buckets are dropped by their age while a record is read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sectionView } from './sidebar-view.ts';
import { createSidebarViewStore } from './sidebar-view-store.ts';

/**
 * Spelled out here, since the store's module does not export it; changing the key there makes
 * these tests fail.
 */
const KEY = 'orvanta.sidebar.view';

/**
 * Strings are held as they are, which lets a test give broken JSON or the plain texts of the older
 * keys; other values are serialised first.
 */
function storageWith(items: Readonly<Record<string, unknown>> = {}) {
  const texts = Object.entries(items).map(([key, value]) => [
    key,
    typeof value === 'string' ? value : JSON.stringify(value),
  ]);
  const held = new Map(texts as [string, string][]);
  return {
    held,
    // A Map answers undefined for a missing key, but the move of the older keys compares with
    // null, as a real Storage returns.
    getItem: (key: string) => held.get(key) ?? null,
    setItem: (key: string, text: string) => void held.set(key, text),
    removeItem: (key: string) => void held.delete(key),
    stored: () => JSON.parse(held.get(KEY) ?? 'null'),
  };
}

/**
 * Carries the current version, so creating a store over it writes nothing back.
 */
const stored = (state: unknown) => storageWith({ [KEY]: { state, version: 2 } });

beforeEach(() => {
  // Only Date is replaced, timers stay real. At this noon 'day:2026-03-11' is 9.5 days old and
  // falls away, while 'day:2026-03-13' is 7.5 days old and stays under the limit of 8.
  vi.useFakeTimers({ now: new Date('2026-03-20T12:00:00Z'), toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('everything that was chosen comes back after a restart, in the form that other versions read', () => {
  const storage = storageWith();
  const store = createSidebarViewStore(storage);
  store.setView('all', { grouping: 'folder' });
  store.setCollapsed('group:a', true);
  store.setPanelOpen(false);
  store.setPanelWidth(300);
  expect(storage.stored()).toEqual({
    state: {
      sections: { all: { grouping: 'folder' }, 'group:a': { collapsed: true } },
      panel: { open: false, width: 300 },
    },
    version: 2,
  });
  expect(createSidebarViewStore(storage).state).toEqual(store.state);
});

test.each([
  ['"false"', { 'orvanta.sidebar.open': 'false', 'orvanta.sidebar.width': '300' }, { open: false, width: 300 }],
  ['a width that is none', { 'orvanta.sidebar.width': 'wide' }, { open: true, width: null }],
  [
    'a view that is newer',
    { 'orvanta.sidebar.open': 'false', [KEY]: { state: { panel: { width: 250 } }, version: 2 } },
    { open: true, width: 250 },
  ],
])('the two keys of earlier versions are moved once: %s', (_, items, panel) => {
  const storage = storageWith(items);
  expect(createSidebarViewStore(storage).state.panel).toEqual(panel);
  // Holds in the last case too, where the existing record wins and the older keys are removed
  // without being used.
  expect([...storage.held.keys()]).toEqual([KEY]);
});

test.each([
  ['group:a', { grouping: 'device' }, { grouping: 'none' }],
  ['pinned', { grouping: 'device' }, { grouping: 'device' }],
  [
    'all',
    { sort: 'size', dir: 'asc', showMeta: 1 },
    { grouping: 'date', sort: 'last_turn', dir: 'asc', showMeta: false },
  ],
  [
    'all',
    { collapsedBuckets: ['day:2026-03-11', 'day:2026-03-13', 7, 'older'] },
    { collapsedBuckets: ['day:2026-03-13', 'older'] },
  ],
  ['all', 'folded', { collapsed: false, collapsedBuckets: [] }],
])('of section %s, stored as %o, holds %o', (section, value, view) => {
  const store = createSidebarViewStore(stored({ sections: { [section]: value } }));
  // Checks reading and defaults together: 'device' survives reading for 'group:a' as a valid
  // grouping, and becomes 'none' here because groups do not offer it.
  expect(sectionView(store.state, section)).toMatchObject(view);
});

test('a record of another version is read all the same and written back at once', () => {
  const storage = storageWith({ [KEY]: { state: { panel: { open: false } }, version: 1 } });
  expect(createSidebarViewStore(storage).state.panel.open).toBe(false);
  expect(storage.stored().version).toBe(2);
});

test('one folded folder too many unfolds the oldest, and nothing else', () => {
  // With 'older' in front there are 51 keys but 50 folders. The new one makes 51 folders, a
  // surplus of one, so 'folder:/0' goes and 'older' is not counted.
  const folders = Array.from({ length: 50 }, (_, index) => `folder:/${index}`);
  const store = createSidebarViewStore(stored({ sections: { all: { collapsedBuckets: ['older', ...folders] } } }));
  store.setBucketCollapsed('all', 'folder:/new', true);
  expect(store.state.sections.all?.collapsedBuckets).toEqual(['older', ...folders.slice(1), 'folder:/new']);
  store.setBucketCollapsed('all', 'older', false);
  expect(store.state.sections.all?.collapsedBuckets).not.toContain('older');
});

test('a reset section stays folded; the views of groups that are gone go, those of presets stay', () => {
  const store = createSidebarViewStore(storageWith());
  store.setView('group:a', { sort: 'title', collapsed: true, collapsedBuckets: ['older'] });
  store.resetView('group:a');
  expect(store.state.sections).toEqual({ 'group:a': { collapsed: true } });

  store.setCollapsed('preset:p', true);
  store.setCollapsed('group:b', true);
  store.forgetGroups(['group:b']);
  // 'preset:p' is missing from the known list as well, but it stays because its key is not that of
  // a group.
  expect(Object.keys(store.state.sections)).toEqual(['preset:p', 'group:b']);
});

test('a storage that is unreadable or full costs the memory, not the change', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const storage = storageWith({ [KEY]: '{"state":' });
  // Replaced after the storage was filled, so the broken record is there to be read while each
  // later write throws.
  storage.setItem = () => {
    throw new Error('full');
  };
  const store = createSidebarViewStore(storage);
  expect(store.state.panel).toEqual({ open: true, width: null });
  store.setPanelOpen(false);
  expect(store.state.panel.open).toBe(false);
  // A single warning: the unreadable record gives no version, so creation does not try to save,
  // and only setPanelOpen runs into the error.
  expect(warn.mock.calls).toEqual([['Sidebar view was not saved: full']]);
});
