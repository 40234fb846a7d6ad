/*
 * Loads the release notes together with the last release that the person has seen, lists them as
 * entries that fold, and then marks them as seen. The earlier value goes into state before the
 * mark is set, so the badges for new releases stay during this visit. Nothing is drawn while
 * loading, when the notes can't be had, or when there are none.
 */
import { useEffect, useEffectEvent, useId, useState } from 'react';
import { RELEASE_GROUP_TITLE, type ReleaseNote } from '../../../shared/release-note.ts';
import { Chevron } from '../../kit/chevron.tsx';
import { AdminBadge, AdminSection } from '../../kit/settings/admin-list.tsx';
import { bridge } from '../../page-bridge.ts';
import { SEEN_UNKNOWN } from '../../wording/about-wording.ts';
import { isUnseen } from './about-news.ts';

interface ReleaseHistoryProps {
  /** The releases have been marked seen. */
  readonly onSeen: () => void;
}

interface History {
  readonly notes: readonly ReleaseNote[];
  /** What the person had seen when they came; null marks nothing as new. */
  readonly seen: string | null;
}

/** What each release has brought. Whoever opens it has seen them all. */
export function ReleaseHistory({ onSeen }: ReleaseHistoryProps) {
  const [history, setHistory] = useState<History | null>(null);
  // Lets the effect run once: a new onSeen from the parent doesn't load and mark again, yet the
  // latest one is called.
  const tellSeen = useEffectEvent(onSeen);
  useEffect(() => {
    const { app } = bridge();
    let isShown = true;
    const open = async () => {
      // Failing to learn what was seen becomes a value, so the notes still show; a failure of
      // releaseHistory ends the whole load.
      const [notes, seen] = await Promise.all([app.releaseHistory(), app.lastSeenRelease().catch(() => SEEN_UNKNOWN)]);
      // Closed before the answers came: the person has read nothing, so nothing is marked.
      if (!isShown) return;
      setHistory({ notes, seen: seen.ok ? seen.value : null });
      // The mark stays as it was when it couldn't be read, so a later visit can still show what is
      // new.
      if (!seen.ok) return;
      await app.markReleasesSeen();
      tellSeen();
    };
    // The rest of the tab says what it can without it.
    open().catch(() => {});
    return () => {
      isShown = false;
    };
  }, []);
  if (!history || history.notes.length === 0) return null;
  // isUnseen takes null for "has seen none" and would call each release new, so the list checks
  // for null first.
  const { notes, seen } = history;
  return (
    <AdminSection title="История изменений">
      <ul className="divide-y divide-border border-y border-border">
        {notes.map((note, index) => (
          <ReleaseEntry
            key={note.version}
            note={note}
            initiallyOpen={index === 0}
            unseen={seen !== null && isUnseen(note, seen)}
          />
        ))}
      </ul>
    </AdminSection>
  );
}

interface ReleaseEntryProps {
  readonly note: ReleaseNote;
  /**
   * Only the starting value: once the entry is there, its own state decides, and a changed prop
   * neither opens nor closes it.
   */
  readonly initiallyOpen: boolean;
  readonly unseen: boolean;
}

function ReleaseEntry({ note, initiallyOpen, unseen }: ReleaseEntryProps) {
  const [open, setOpen] = useState(initiallyOpen);
  // Named by aria-controls only while the entry is open, since the content isn't in the document
  // otherwise.
  const content = useId();
  return (
    <li>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={open ? content : undefined}
        onClick={() => setOpen(!open)}
        className="flex w-full items-center gap-2 py-2.5 text-left -outline-offset-2"
      >
        <Chevron open={open} />
        <span className="font-medium tabular-nums">{note.version}</span>
        {unseen && (
          <span data-release-unseen>
            <AdminBadge tone="ok">Новое</AdminBadge>
          </span>
        )}
        <span className="ml-auto text-small text-muted-foreground">{formatReleaseDate(note.date)}</span>
      </button>
      {open && (
        <div id={content} className="flex flex-col gap-3 pb-4 pl-6">
          <ReleaseNoteGroups note={note} />
        </div>
      )}
    </li>
  );
}

/**
 * Kinds and item texts serve as keys, so a note should have one group of a kind and no item twice
 * within a group.
 */
function ReleaseNoteGroups({ note }: { readonly note: ReleaseNote }) {
  return note.groups.map(({ kind, items }) => (
    <section key={kind}>
      <h4 className="text-small font-medium text-muted-foreground">{RELEASE_GROUP_TITLE[kind]}</h4>
      <ul className="list-disc pl-4 marker:text-muted-foreground">
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </section>
  ));
}

/** As in "5 марта 2025". */
function formatReleaseDate(isoDate: string): string {
  // With a time but no zone the text is read as local time. A bare "2025-03-05" would mean
  // midnight UTC, and west of it the day would come out as the 4th.
  const day = new Date(`${isoDate}T00:00`);
  // The year is added by hand because the Russian long format would put "г." after it.
  return `${day.toLocaleDateString('ru-RU', { day: 'numeric', month: 'long' })} ${day.getFullYear()}`;
}
