/*
 * Turns the text of a release note into a version, a date and groups of items, or null. The first
 * two lines are checked by position; the rest is sorted into one bucket per known heading.
 */
import { z } from 'zod';
import { RELEASE_GROUP_TITLE, RELEASE_GROUPS, type ReleaseNote } from '../../shared/release-note.ts';

const VERSION_LINE = /^# (\d+\.\d+\.\d+)$/;
const HEADING = '## ';
const ITEM = '- ';

/**
 * Checks the calendar as well as the digits: 2024-02-29 passes, 2025-02-29 doesn't.
 */
const calendarDay = z.iso.date();

/** Null for anything but a well-formed note: a slip of the pen shouldn't reach people half-read. */
export function parseReleaseNote(text: string): ReleaseNote | null {
  const [first = '', date, ...lines] = text.split(/\r?\n/).map((line) => line.trimEnd());
  const version = VERSION_LINE.exec(first)?.[1];
  if (!version || !calendarDay.safeParse(date).success) return null;

  // Buckets stand in the order of RELEASE_GROUPS, whatever the order of headings, and a repeated
  // heading adds to its earlier items.
  const sections = RELEASE_GROUPS.map((kind) => ({ kind, items: [] as string[] }));
  let items: string[] | undefined;
  for (const line of lines.filter(Boolean)) {
    if (line.startsWith(HEADING)) {
      const title = line.slice(HEADING.length);
      items = sections.find(({ kind }) => RELEASE_GROUP_TITLE[kind] === title)?.items;
      if (!items) return null;
    } else if (items && line.startsWith(ITEM)) {
      items.push(line.slice(ITEM.length));
    } else {
      return null;
    }
  }
  const groups = sections.filter((section) => section.items.length > 0);
  return groups.length > 0 ? { version, date: date!, groups } : null;
}
