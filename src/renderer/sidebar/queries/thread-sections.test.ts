/*
 * Checks the rules by which a chat is placed in a section and in or out of the archive, from its
 * own fields alone.
 */
import { expect, test } from 'vitest';
import { archivedAway, archiveShown, inSection } from './thread-sections.ts';

test('a pinned chat leaves its group, but not its preset', () => {
  const sections = ['all', 'pinned', 'ungrouped', 'group:work', 'group:home', 'preset:law', 'preset:tax'];
  const sectionsOf = (pinned_at: number | null, group_id: string | null) =>
    sections.filter((section) => inSection({ pinned_at, group_id, preset_id: 'law' }, section)).join(' ');
  expect(sectionsOf(null, 'work')).toBe('all group:work preset:law');
  expect(sectionsOf(null, null)).toBe('all ungrouped preset:law');
  // Its group is still 'work', but the pin takes it out of the group and 'ungrouped' alike.
  expect(sectionsOf(1, 'work')).toBe('all pinned preset:law');
});

test('a list shows the archive, all but the archive, or both', () => {
  const shown = (archived_at: number | null) =>
    (['false', 'true', 'all'] as const).map((archived) => archiveShown({ archived_at }, archived));
  expect(shown(null)).toEqual([true, false, true]);
  expect(shown(1)).toEqual([false, true, true]);
  expect(archivedAway({ archived_at: 1 })).toBe(true);
  // A list of both still shows the chat once it is archived.
  expect(archivedAway({ archived_at: 1 }, 'all')).toBe(false);
  expect(archivedAway({ archived_at: null })).toBe(false);
  // A change that doesn't touch `archived_at` takes the chat out of no list.
  expect(archivedAway({ unread: true })).toBe(false);
});
