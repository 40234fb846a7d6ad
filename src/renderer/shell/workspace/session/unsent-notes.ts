import { changeBetween, EMPTY_TEXT, type NamedText } from '../../../../shared/text-change.ts';
import type { UnsentNote, UnsentText } from '../../../../shared/unsent-text.ts';
import { bridge } from '../../../page-bridge.ts';

/** Tells the main process what waits to be sent in which place. */
export interface UnsentNotes {
  /** Something has changed there. */
  note(place: string): void;
  /** From now on: before, what earlier pages have left would be lost. */
  begin(): void;
}

/** A longer note tells only what has changed. */
const LONGEST_WHOLE_NOTE_CHARS = 10_000;

export function createUnsentNotes(unsentIn: (place: string) => UnsentText): UnsentNotes {
  const changed = new Set<string>();
  /** The last long note, as the main process has it. */
  let longNote: NamedText = EMPTY_TEXT;
  let tells = false;

  const noteOf = (place: string): UnsentNote => {
    const unsent = unsentIn(place);
    const text = JSON.stringify(unsent);
    if (text.length <= LONGEST_WHOLE_NOTE_CHARS) return { place, unsent };
    const before = longNote;
    longNote = { name: crypto.randomUUID(), text };
    return { place, change: changeBetween(before, longNote) };
  };
  const tellOf = async (place: string) => {
    const known = await bridge().chat.noteUnsentText(noteOf(place));
    if (known) return;
    longNote = EMPTY_TEXT;
    note(place);
  };
  const tell = () => {
    if (!tells) return;
    // It fails only once the main process is gone.
    for (const place of changed) tellOf(place).catch(() => {});
    changed.clear();
  };
  /** At the end of the run: a text that goes from the field into a message is never told to be nowhere. */
  const note = (place: string) => {
    changed.add(place);
    queueMicrotask(tell);
  };
  return {
    note,
    begin() {
      tells = true;
      tell();
    },
  };
}
