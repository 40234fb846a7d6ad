/*
 * Turns pointer and key input of a web view into the parameters with which the DevTools protocol
 * dispatches mouse and key events. Nothing is sent or remembered here, so a result depends on the
 * input and the platform alone. Both builders take their modifier bits from the same function. A
 * key press also gets the text it writes and, on a Mac, an editing command found by its held keys
 * and code.
 */
import type { Protocol } from 'devtools-protocol';
import type { HeldKeys, WebInput } from '../../messages/web-view.ts';

export type KeyInput = Extract<WebInput, { kind: 'key' }>;
export type PointerInput = Extract<WebInput, { kind: 'pointer' }>;

const ON_MAC = process.platform === 'darwin';
const NUMBER_PAD = 3;

const ALT = 1;
const CONTROL = 2;
const META = 4;
const SHIFT = 8;

/**
 * The bits add up: Control with Shift gives 2 | 8 = 10.
 */
export function heldKeys({ alt, control, meta, shift }: HeldKeys): number {
  return (alt ? ALT : 0) | (control ? CONTROL : 0) | (meta ? META : 0) | (shift ? SHIFT : 0);
}

const POINTER_EVENTS = { down: 'mousePressed', up: 'mouseReleased', move: 'mouseMoved', leave: 'mouseMoved' } as const;
/**
 * By the number in `button`, where the middle one comes before the right one.
 */
const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'] as const;
/** By the bits of `buttons`, which has the right one before the middle one. */
const HELD_BUTTONS = ['left', 'right', 'middle', 'back', 'forward'] as const;

export function pointerEvent(input: PointerInput): Protocol.Input.DispatchMouseEventRequest {
  const { type, x, y, button, buttons, clicks } = input;
  const isPress = type === 'down' || type === 'up';
  // The lowest bit wins: `buttons` 6 has bits 1 and 2 set, which gives 'right' although the middle
  // one is held too. With 0 nothing is found, and the event says 'none'.
  const held = HELD_BUTTONS.find((_name, bit) => buttons & (1 << bit));
  return {
    type: POINTER_EVENTS[type],
    // Outside of the page nothing lies under the pointer.
    ...(type === 'leave' ? { x: -1, y: -1 } : { x, y }),
    button: (isPress ? BUTTONS[button] : held) ?? 'none',
    buttons,
    modifiers: heldKeys(input),
    ...(isPress && { clickCount: clicks }),
  };
}

/** `commands`: what an editor does at this press. */
export function keyEvent(
  input: KeyInput,
  commands: readonly string[] = ON_MAC ? editingCommands(input) : [],
): Protocol.Input.DispatchKeyEventRequest {
  const { type, key, code, keyCode, location, repeat } = input;
  // Whether there is text also decides the type below: 'keyDown' writes it, while 'rawKeyDown' is
  // a press that writes nothing.
  const text = type === 'down' ? textOf(input) : '';
  return {
    type: type === 'up' ? 'keyUp' : text ? 'keyDown' : 'rawKeyDown',
    ...{ key, code, location },
    modifiers: heldKeys(input),
    windowsVirtualKeyCode: keyCode,
    autoRepeat: repeat,
    isKeypad: location === NUMBER_PAD,
    ...(text && { text }),
    ...(type === 'down' && commands.length > 0 && { commands: [...commands] }),
  };
}

/** What the press writes. */
function textOf({ key, alt, control, meta }: KeyInput): string {
  // Needs its own case, as the name 'Enter' has five characters and would fail the test for a
  // single one below.
  if (key === 'Enter') return control || alt || meta ? '' : '\r';
  // Control and Alt together are AltGr, and so is Alt alone on a Mac.
  const isChord = meta || (control ? !alt : alt && !ON_MAC);
  // Spreading counts code points, so an emoji of two UTF-16 units still passes as one, while names
  // such as 'ArrowLeft' write nothing.
  return isChord || [...key].length !== 1 ? '' : key;
}

/**
 * Shift doesn't matter with V, so Control+Shift+V counts too, but Insert needs Shift alone.
 */
export function pastes({ key, code, control, meta, shift, alt }: KeyInput): boolean {
  if (key === 'Paste') return true;
  return !alt && (code === 'KeyV' ? (ON_MAC ? meta : control) : code === 'Insert' && shift && !control && !meta);
}

/** Elsewhere pages know them by themselves; on a Mac the system tells which press means what. */
const MAC_COMMANDS: Readonly<Record<string, string>> = {
  ...{ 'Meta+KeyA': 'selectAll', 'Meta+KeyC': 'copy', 'Meta+KeyX': 'cut', 'Meta+KeyV': 'paste' },
  ...{ 'Meta+KeyZ': 'undo', 'Meta+Shift+KeyZ': 'redo', 'Meta+Shift+KeyV': 'pasteAndMatchStyle' },
  ...{ Backspace: 'deleteBackward', Delete: 'deleteForward', 'Meta+Backspace': 'deleteToBeginningOfLine' },
  ...{ 'Alt+Backspace': 'deleteWordBackward', 'Alt+Delete': 'deleteWordForward' },
  ...{ 'Control+KeyA': 'moveToBeginningOfParagraph', 'Control+KeyE': 'moveToEndOfParagraph' },
  ...{ 'Control+KeyK': 'deleteToEndOfParagraph' },
  ...moves({ ArrowLeft: 'moveLeft', ArrowRight: 'moveRight', ArrowUp: 'moveUp', ArrowDown: 'moveDown' }),
  ...moves({ 'Alt+ArrowLeft': 'moveWordLeft', 'Alt+ArrowRight': 'moveWordRight' }),
  ...moves({ 'Meta+ArrowLeft': 'moveToLeftEndOfLine', 'Meta+ArrowRight': 'moveToRightEndOfLine' }),
  ...moves({ 'Meta+ArrowUp': 'moveToBeginningOfDocument', 'Meta+ArrowDown': 'moveToEndOfDocument' }),
};

/** With Shift each of them selects what it passes. */
function moves(commands: Readonly<Record<string, string>>): Record<string, string> {
  // 'Alt+ArrowLeft' also yields 'Alt+Shift+ArrowLeft' with 'moveWordLeftAndModifySelection'. Shift
  // goes right before the arrow because the lookup puts it last.
  return Object.fromEntries(
    Object.entries(commands).flatMap(([press, command]) => [
      [press, command],
      [press.replace(/(?=Arrow)/, 'Shift+'), `${command}AndModifySelection`],
    ]),
  );
}

function editingCommands({ code, alt, control, meta, shift }: KeyInput): string[] {
  // This order must match the keys of the table: Meta and Shift with KeyZ make 'Meta+Shift+KeyZ',
  // which finds 'redo'. Written as 'Shift+Meta+KeyZ' there, an entry would never be found.
  const held = [control && 'Control+', alt && 'Alt+', meta && 'Meta+', shift && 'Shift+'].filter(Boolean).join('');
  const command = MAC_COMMANDS[held + code];
  return command ? [command] : [];
}
