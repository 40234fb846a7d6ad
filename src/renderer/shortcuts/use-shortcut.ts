import { useKeyPress } from '../kit/use-key-press.ts';
import { type Chord, matchesChord } from './chords.ts';
import { modalOpen } from './modal-open.ts';

export interface BindingOptions {
  readonly enabled?: boolean;
  /** Attributes of the modal layers over which it acts all the same. */
  readonly over?: readonly string[];
}

/** `run` gets the index of the chord that was pressed. */
export function useShortcut(
  chords: readonly Chord[],
  run: (index: number) => void,
  { enabled = true, over }: BindingOptions = {},
): void {
  useKeyPress((event) => {
    const index = chords.findIndex((chord) => matchesChord(event, chord));
    if (index === -1 || event.defaultPrevented || modalOpen(over)) return;
    event.preventDefault();
    if (!event.repeat) run(index);
  }, enabled);
}
