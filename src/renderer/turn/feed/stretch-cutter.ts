import { sameItems } from '../../state/unchanged.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';

const STRETCH_LENGTH = 10;
/** As short as the last stretch is at first: the two that are drawn at once fill a window, and more would only take time. */
const FIRST_END_LENGTH = 2;

/** A few messages that follow each other. */
export interface Stretch {
  /** Stays the same when others come before it. */
  readonly key: number;
  /** The id of the message before them; empty at the beginning, also when that has moved since. */
  readonly before: string;
  readonly messages: readonly ThreadMessage[];
  /** The person sees it first. */
  readonly atOnce: boolean;
}

/** So many stretches fill the highest window. */
const SEEN_FIRST = 2;
const CHAPTER_LENGTH = 10;

/** Stretches that follow each other. */
export interface Chapter {
  readonly key: number;
  readonly stretches: readonly Stretch[];
}

/**
 * Cuts a conversation into chapters of stretches. What hasn't changed is the same object again. Earlier messages that
 * come later are cut apart from what was there.
 */
export function createStretchCutter(): (messages: readonly ThreadMessage[]) => readonly Chapter[] {
  const bind = createBinder();
  let known: readonly (readonly ThreadMessage[])[] = [];
  let earlierLengths: readonly number[] = [];
  /** Ids of messages that have come before the first one. */
  const seams = new Set<string>();
  let shown: readonly ThreadMessage[] = [];
  let chapters: readonly Chapter[] = [];

  const cutAnew = (messages: readonly ThreadMessage[]) => {
    if (known.length === 0) earlierLengths = lengthsOf(messages.length - FIRST_END_LENGTH);
    const first = known[0]?.[0];
    const added = first && messages[0] !== first ? messages.findIndex(({ id }) => id === first.id) : 0;
    const seam = messages[added - 1];
    if (seam) {
      const lengths = lengthsOf(added);
      earlierLengths = [...lengths, ...earlierLengths];
      known = [...lengths.map(() => []), ...known];
      seams.add(seam.id);
    }
    let end = 0;
    const cut = (length: number) => {
      end += length;
      return messages.slice(end - length, end);
    };
    const earlier = earlierLengths.map(cut).filter(({ length }) => length > 0);
    const later = lengthsOf(messages.length - end)
      .reverse()
      .map(cut);
    known = [...earlier, ...later].map((stretch, index) =>
      known[index] && sameItems(known[index], stretch) ? known[index] : stretch,
    );
    return bind(
      known.map((stretch, index) => {
        const before = known[index - 1]?.at(-1)?.id ?? '';
        return {
          key: index - earlierLengths.length,
          before: seams.has(before) ? '' : before,
          messages: stretch,
          atOnce: index >= known.length - SEEN_FIRST,
        };
      }),
    );
  };

  return (messages) => {
    // Each word of an answer changes the last message only: looking through all would take longer the longer the chat is.
    const grows = messages.length === shown.length && firstChange(messages, shown) === messages.length - 1;
    shown = messages;
    chapters = grows ? withLast(chapters, messages.at(-1)!) : cutAnew(messages);
    return chapters;
  };
}

const firstChange = (messages: readonly ThreadMessage[], before: readonly ThreadMessage[]) =>
  messages.findIndex((message, index) => message !== before[index]);

function withLast(chapters: readonly Chapter[], message: ThreadMessage): readonly Chapter[] {
  const chapter = chapters.at(-1)!;
  const stretch = chapter.stretches.at(-1)!;
  const messages = stretch.messages.with(-1, message);
  return chapters.with(-1, { ...chapter, stretches: chapter.stretches.with(-1, { ...stretch, messages }) });
}

/** Binds stretches into chapters. */
function createBinder(): (stretches: readonly Stretch[]) => readonly Chapter[] {
  let known = new Map<number, Chapter>();
  return (stretches) => {
    const chapters = new Map<number, Stretch[]>();
    for (const stretch of stretches) {
      const key = Math.floor(stretch.key / CHAPTER_LENGTH);
      const chapter = chapters.get(key) ?? [];
      chapters.set(key, chapter);
      const last = known.get(key)?.stretches[chapter.length];
      chapter.push(last && sameItems(Object.values(last), Object.values(stretch)) ? last : stretch);
    }
    known = new Map(
      [...chapters].map(([key, chapter]) => {
        const last = known.get(key);
        return [key, last && sameItems(last.stretches, chapter) ? last : { key, stretches: chapter }];
      }),
    );
    return [...known.values()];
  };
}

/** The first one takes what is left. */
function lengthsOf(messages: number): number[] {
  const count = Math.max(0, Math.ceil(messages / STRETCH_LENGTH));
  return Array.from({ length: count }, (_, index) =>
    Math.min(STRETCH_LENGTH, messages - index * STRETCH_LENGTH),
  ).reverse();
}
