/*
 * Turns typing and key steps into edits of a field, trying real input first and the page's own
 * events second. The focus event registers the field with `stage.fields`, empties it if asked and
 * settles `isNative`, so it has to start before characters or a paste. Apart from characters for a
 * date field, later edits are closures: they run at once if native input is off or refuses, and
 * otherwise serve as its failure callback.
 */
import { editableOf, focusedElement, hasValue, isDateField, isTextField, tell } from './field-kinds.ts';
import { CTRL, codeOf, modifierFlags, parseKey } from './key-names.ts';
import { pressablePoint, textStart } from './pressing.ts';
import { clearOwnText, ownLength } from './reply-text.ts';
import { elementFor, type PhaseEvent, type StepRun } from './step-run.ts';

/** How the cursor types: as real input where that can be had, else by the page's own events. */
export function typeEvents(run: StepRun): Record<'focus' | 'char' | 'paste', PhaseEvent> {
  const { stage, params, characters } = run;
  let isNative = false;
  let date = '';
  return {
    focus: {
      start() {
        const field = elementFor(run);
        if (!field) return;
        stage.fields.touch(field);
        stage.fields.focus(field);
        // Without characters no later event would report the text as complete, and `dropHalfTyped`
        // would undo the clearing.
        if (characters.length === 0) stage.fields.typed();
        const editable = editableOf(field);
        isNative = stage.nativeOn && !isDateField(field) && !editable;
        if (isNative) {
          if (params.clear && field.localName === 'textarea' && isTextField(field)) {
            // Only the first `own` characters are selected and deleted; the rest of the text
            // stays. With 12 of 30, the range 0 to 12 goes and 18 characters remain behind the
            // caret. The early return matters, since the select-all below would take them too.
            const own = ownLength(field.value);
            if (own < field.value.length) {
              field.focus({ preventScroll: true });
              field.setSelectionRange(0, own);
              if (own > 0) stage.native({ op: 'key', key: 'Backspace' });
              return;
            }
          }
          const point = pressablePoint(field, textStart(field));
          if (point) stage.native({ op: 'click', x: point[0], y: point[1] });
          else field.focus({ preventScroll: true });
          if (params.clear) {
            stage.native({ op: 'key', key: 'a', mod: CTRL, commands: ['selectAll'] });
            stage.native({ op: 'key', key: 'Backspace' }, () => clear(field, null));
          } else stage.native({ op: 'key', key: 'End', mod: CTRL, commands: ['moveToEndOfDocument'] });
          return;
        }
        (editable ?? field).focus({ preventScroll: true });
        if (editable) placeCaret(editable);
        if (params.clear) clear(field, editable);
      },
    },
    char: {
      start(index) {
        const field = elementFor(run);
        const character = characters[index];
        if (!field || character === undefined) return;
        const isLast = index === characters.length - 1;
        if (isLast) stage.fields.typed();
        if (isDateField(field)) {
          // The text is collected here because a date input turns an incomplete value into an
          // empty one, so it can't be built up in the field. Of "2024-05-01", only the tenth
          // character makes a value that stays.
          date += character;
          setValue(field, date);
          if (isLast) tell(field, 'change');
          return;
        }
        const type = () => {
          tellKey(editableOf(field) ?? field, character, 'keydown', 'keypress');
          insert(field, character);
          tellKey(editableOf(field) ?? field, character, 'keyup');
          if (isLast && !editableOf(field)) tell(field, 'change');
        };
        // After a true answer the closure runs only on failure, so a character isn't entered
        // twice.
        if (!(isNative && stage.native({ op: 'char', text: character }, type))) type();
      },
    },
    paste: {
      start() {
        const field = elementFor(run);
        const text = characters.join('');
        if (!field) return;
        stage.fields.typed();
        const paste = () => {
          if (isDateField(field)) setValue(field, text);
          else insert(field, text);
          if (!editableOf(field)) tell(field, 'change');
        };
        if (!(isNative && stage.native({ op: 'text', text }, paste))) paste();
      },
    },
  };

  function clear(field: HTMLElement, editable: HTMLElement | null): void {
    if (editable) {
      clearOwnText(editable);
      return;
    }
    if (!isTextField(field) || stage.mainType(field, '', true)) return;
    field.select();
    // The editing command needs the field to be active; if it isn't, or the command is refused,
    // the value is set directly.
    if (field.ownerDocument.activeElement !== field || !field.ownerDocument.execCommand('delete')) setValue(field, '');
  }

  function insert(field: HTMLElement, text: string): void {
    const editable = editableOf(field);
    if (editable) {
      editable.ownerDocument.execCommand('insertText', false, text);
      return;
    }
    const page = field.ownerDocument;
    if (page.activeElement !== field) field.focus({ preventScroll: true });
    if (stage.mainType(field, text, false)) return;
    // The command inserts at the caret, so it is used only once the caret is known to be at the
    // end.
    if (isAtEnd(field) && page.execCommand('insertText', false, text)) return;
    if (hasValue(field)) field.value += text;
    else field.append(text);
    // Changing the value or the content from script fires no input event, so the page has to be
    // told.
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }));
  }
}

function placeCaret(editable: HTMLElement): void {
  const selection = editable.ownerDocument.getSelection();
  selection?.selectAllChildren(editable);
  selection?.collapseToEnd();
}

function setValue(field: HTMLElement, value: string): void {
  if (hasValue(field)) field.value = value;
  tell(field, 'input');
}

/** Fields for numbers and addresses have no caret to put anywhere. */
function isAtEnd(field: HTMLElement): boolean {
  if (!isTextField(field) || field.ownerDocument.activeElement !== field) return false;
  try {
    // For types such as number or email this throws, which counts as not at the end, and `insert`
    // appends to the value instead.
    field.setSelectionRange(field.value.length, field.value.length);
    return field.selectionStart === field.value.length;
  } catch {
    return false;
  }
}

function tellKey(element: HTMLElement, key: string, ...events: readonly string[]): void {
  for (const event of events) element.dispatchEvent(new KeyboardEvent(event, { key, bubbles: true, cancelable: true }));
}

export function pressKey(run: StepRun): void {
  const { key, mod } = parseKey(run.params.key ?? '');
  if (!key || run.result === 'missed') return;
  const press = () => {
    // Looked up inside the closure, so a late failure callback reaches whatever has the focus by
    // then.
    const focused = focusedElement() ?? document.body;
    const described = {
      key,
      code: codeOf(key),
      ...modifierFlags(mod),
      bubbles: true,
      cancelable: true,
      composed: true,
    };
    for (const event of ['keydown', 'keyup']) focused.dispatchEvent(new KeyboardEvent(event, described));
  };
  if (!run.stage.native({ op: 'key', key, mod }, press)) press();
}
