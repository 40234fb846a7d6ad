import {
  type KeyboardEvent as KeyPress,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { focusComposer, messageField } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { useKeyPress } from '../../kit/use-key-press.ts';

/** Whoever began to write while the panel came sees by then that it has the keyboard. */
const NOTICED_MS = 1000;

/**
 * The panel takes the keyboard only from somebody who waits, and gives it back to the message field when it goes. Others
 * come in with ↑ from the field's first line. Answers whether a key was meant for the field, where a letter then lands.
 */
export function usePanelKeyboard(
  panel: RefObject<HTMLElement | null>,
  enter: () => void,
): (press: KeyPress) => boolean {
  const taken = useRef<{ readonly at: number; readonly place: Element | null } | null>(null);
  const takeFromWhoWaits = useEffectEvent(() => {
    if (!isWaiting()) return;
    enter();
    taken.current = { at: performance.now(), place: document.activeElement };
  });
  useEffect(() => takeFromWhoWaits(), []);

  useLayoutEffect(() => {
    const element = panel.current;
    return () => {
      if (!focusTaken() || element?.contains(document.activeElement)) focusComposer();
    };
  }, [panel]);

  useKeyPress((event) => {
    const field = messageField();
    const { key, target, defaultPrevented, shiftKey, ctrlKey, altKey, metaKey } = event;
    if (key !== 'ArrowUp' || !field || target !== field || defaultPrevented) return;
    if (shiftKey || ctrlKey || altKey || metaKey) return;
    const { selectionStart, selectionEnd } = field;
    // Only the field itself knows whether the caret has a line above it.
    setTimeout(() => {
      const stayed = field.selectionStart === selectionStart && field.selectionEnd === selectionEnd;
      if (stayed && selectionStart === selectionEnd && document.activeElement === field) enter();
    });
  });

  return (press) => {
    // Whoever has gone on from there by mouse means the panel.
    if (press.target !== taken.current?.place || performance.now() - taken.current.at > NOTICED_MS) return false;
    if (press.key.length > 1 || !focusComposer()) press.preventDefault();
    return true;
  };
}

/** Nothing is written, and nothing was pressed for some seconds. */
function isWaiting(): boolean {
  const field = messageField();
  if (!document.hasFocus() || navigator.userActivation.isActive) return false;
  return !focusTaken() || (document.activeElement === field && field?.value === '');
}
