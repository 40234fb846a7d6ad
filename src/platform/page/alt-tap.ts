/** A menu that hasn't opened by then won't. */
const MENU_OPENS_WITHIN_MS = 250;

export interface AltTaps {
  /** Whether the press came between a tap and its menu: then it waits for the menu. */
  keeps(press: KeyboardEvent): boolean;
  /** The presses that wait; later ones don't. */
  takeTypedAhead(): readonly KeyboardEvent[];
}

/** Alt pressed and let go with nothing in between. */
export function watchAltTaps(onTap: () => void): AltTaps {
  let typedAhead: KeyboardEvent[] | null = null;
  const tap = () => {
    const presses: KeyboardEvent[] = [];
    typedAhead = presses;
    setTimeout(() => {
      if (typedAhead === presses) typedAhead = null;
    }, MENU_OPENS_WITHIN_MS);
    onTap();
  };
  if (!navigator.platform.startsWith('Mac')) watchAlt(tap);
  return {
    keeps(press) {
      if (!typedAhead || press.type !== 'keydown') return false;
      typedAhead.push(press);
      return true;
    },
    takeTypedAhead() {
      const presses = typedAhead ?? [];
      typedAhead = null;
      return presses;
    },
  };
}

function watchAlt(tap: () => void): void {
  // Moving a window by Alt and the mouse shows in nothing else: the window manager keeps the mouse to itself.
  const windowPlace = () => `${screenX} ${screenY} ${outerWidth} ${outerHeight}`;
  let armedAt = '';
  const disarm = () => {
    armedAt = '';
  };
  const capture = { capture: true, passive: true };
  window.addEventListener(
    'keydown',
    ({ isTrusted, key, repeat, ctrlKey, shiftKey, metaKey }) => {
      const arms = isTrusted && key === 'Alt' && !(repeat || ctrlKey || shiftKey || metaKey);
      armedAt = arms ? windowPlace() : '';
    },
    capture,
  );
  window.addEventListener(
    'keyup',
    ({ isTrusted, key }) => {
      if (isTrusted && key === 'Alt' && armedAt === windowPlace()) tap();
      disarm();
    },
    capture,
  );
  for (const type of ['mousedown', 'wheel', 'blur']) window.addEventListener(type, disarm, capture);
}
