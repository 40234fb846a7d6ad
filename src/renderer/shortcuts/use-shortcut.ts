import { useEffect, useEffectEvent } from 'react';
import type { MenuCommand } from '../../shared/menu-commands.ts';
import { useKeyPress } from '../kit/use-key-press.ts';
import { bridge } from '../page-bridge.ts';
import { type Chord, matchesChord } from './chords.ts';

interface BindingOptions {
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

interface CommandOptions extends BindingOptions {
  /** It acts on the open chat, which a dialog may cover alone. */
  readonly inChat?: boolean;
}

/** Acts on an item of the application menu. */
export function useMenuCommand(
  command: MenuCommand,
  run: () => void,
  { enabled = true, over, inChat = false }: CommandOptions = {},
): void {
  const take = useEffectEvent((chosen: MenuCommand) => {
    if (chosen === command && !modalOpen(over) && !(inChat && chatCovered())) run();
  });
  useEffect(() => {
    if (!enabled) return;
    return bridge().menu.onCommand((chosen) => take(chosen));
  }, [enabled]);
}

/** One that is fading away holds nothing back any more. */
const MODAL_LAYERS = `:is(
  [aria-modal="true"], [data-slot="dialog-content"], [data-slot="alert-dialog-content"], [role="menu"]
):not([data-state="closed"])`;

/** Whether a layer is open that holds back what lies under it; those with an excepted attribute don't count. */
export function modalOpen(except: readonly string[] = []): boolean {
  const others = except.map((mark) => `:not([${mark}])`).join('');
  return document.querySelector(MODAL_LAYERS + others) !== null;
}

/** Whether a dialog lies over the open chat: the rest of the window goes on. */
export function chatCovered(): boolean {
  return document.querySelector('[data-slot="pane-dialog"]') !== null;
}
