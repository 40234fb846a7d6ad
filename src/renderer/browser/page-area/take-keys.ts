import { browserShortcutOf } from '../../../shared/browser-shortcuts.ts';
import { ON_MAC } from '../../shortcuts/chords.ts';
import type { InputSender } from './input-sender.ts';
import { heldKeys } from './take-pointer.ts';

/** Keys of an input method, or of a program that types for the person: the text comes by itself. */
const COMPOSING_KEY_CODE = 229;
const COMPOSING_KEYS = ['Dead', 'Process', 'Unidentified', '\0'];
/** What is copied in the page takes so long at most to reach this machine's clipboard. */
const COPY_ARRIVES_MS = 500;
const MIDDLE_BUTTON = 1;

/**
 * Tells what is written into the field, which stays empty: it holds the keyboard for the page, so that input methods,
 * the clipboard and the system's list of emoji work. `isOurs` takes keys for what is drawn over the page.
 */
export function takeKeys(
  field: HTMLTextAreaElement,
  { add, addLater }: InputSender,
  isOurs: (press: KeyboardEvent) => boolean,
  signal: AbortSignal,
): void {
  const listen = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ) => field.addEventListener(type, listener, { signal });

  let copiedAt = Number.NEGATIVE_INFINITY;
  const press = (event: KeyboardEvent) => {
    const { code, ctrlKey: control, metaKey: meta, shiftKey: shift, altKey: alt } = event;
    // Of all the program's keys, only these work from within a page.
    if (browserShortcutOf({ code, control, meta, shift, alt }, ON_MAC)) return;
    event.stopPropagation();
    if (event.isComposing || event.keyCode === COMPOSING_KEY_CODE || COMPOSING_KEYS.includes(event.key)) return;
    if (event.type === 'keydown' && isOurs(event)) {
      event.preventDefault();
      return;
    }
    // The field's own pasting tells what lies in the clipboard.
    if (!pastes(event)) event.preventDefault();
    if (copies(event)) copiedAt = event.timeStamp;
    const { key, keyCode, location, repeat } = event;
    const type = event.type === 'keydown' ? 'down' : 'up';
    add({ kind: 'key', type, ...heldKeys(event), key, code, keyCode, location, repeat });
  };
  listen('keydown', press);
  listen('keyup', press);

  listen('compositionupdate', ({ data }) => {
    add({ kind: 'composition', text: data, start: data.length, end: data.length });
  });
  listen('compositionend', ({ data }) => {
    add(data ? { kind: 'text', text: data } : { kind: 'composition', text: '', start: 0, end: 0 });
    field.value = '';
  });
  listen('beforeinput', (event) => {
    if (event.isComposing || event.inputType === 'insertCompositionText') return;
    event.preventDefault();
    if (event.data) add({ kind: 'text', text: event.data });
  });
  listen('paste', (event) => {
    event.preventDefault();
    event.stopPropagation();
    const { clipboardData, timeStamp } = event;
    // The key alone has the page paste what it has copied itself.
    if (!clipboardData || timeStamp - copiedAt < COPY_ARRIVES_MS) return;
    const text = clipboardData.getData('text/plain');
    const html = clipboardData.getData('text/html');
    const picture = [...clipboardData.files].find(({ type }) => type === 'image/png');
    if (picture) addLater(base64Of(picture).then((image) => ({ kind: 'paste', text, html, image })));
    else add({ kind: 'paste', text, html, image: null });
  });
  // On Linux it would paste what was marked last in any program, copied or not, wherever the pointer is.
  const keepMarked = (release: MouseEvent) => {
    if (release.button === MIDDLE_BUTTON && document.activeElement === field) release.preventDefault();
  };
  addEventListener('mouseup', keepMarked, { signal });
  listen('focus', () => add({ kind: 'focus', focused: true }));
  listen('blur', ({ relatedTarget }) => {
    // A list drawn for the page has the keyboard for a while.
    const stays = relatedTarget instanceof Node && field.parentElement?.contains(relatedTarget);
    if (stays) return;
    // Elsewhere something else may be copied.
    copiedAt = Number.NEGATIVE_INFINITY;
    add({ kind: 'focus', focused: false });
  });
}

function copies({ code, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return (ON_MAC ? metaKey : ctrlKey) && (code === 'KeyC' || code === 'KeyX');
}

function pastes({ code, key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  if (key === 'Paste') return true;
  if (altKey) return false;
  return code === 'KeyV' ? (ON_MAC ? metaKey : ctrlKey) : code === 'Insert' && shiftKey && !ctrlKey;
}

function base64Of(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^.*?,/, ''));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
