import { editableOf, hasValue, isSelect, isTextField, isTickable, tell } from './field-kinds.ts';

/** What a control showed before the agent came, and the way back there. */
export interface FormerState {
  /** As far as a script can; many lists that a site has drawn itself stay as they are. */
  readonly restore: () => void;
  /** What it shows now. */
  readonly shown: () => string;
  /** No page can be told of it: the person has to look. */
  readonly isOneWay?: boolean;
  /** Of a group of choices, all of them. */
  readonly parts: readonly HTMLElement[];
}

const TOGGLES = '[role="checkbox"], [role="switch"], [aria-pressed]';
const CHOICES = '[role="radiogroup"], [role="listbox"]';
const LISTS = `[role="combobox"], [aria-haspopup], ${['select', 'dropdown', 'combobox'].map((name) => `[class*="${name}" i]`).join()}`;
const CHOSEN = ':is([role="option"], [role="radio"]):is([aria-selected="true"], [aria-checked="true"])';

/** The control that a press there may change; null for a plain button or link. */
export function controlAt(element: HTMLElement): HTMLElement | null {
  const box = element.closest('label')?.control ?? element;
  if (isTickable(box)) return box;
  for (const kind of [TOGGLES, CHOICES, LISTS]) {
    const drawn = element.closest<HTMLElement>(kind);
    if (drawn) return drawn;
  }
  return null;
}

export function formerState(control: HTMLElement): FormerState {
  if (isTickable(control)) return control.type === 'radio' ? radioState(control) : boxState(control);
  if (isSelect(control)) {
    const chosen = [...control.selectedOptions];
    const shown = () => Array.from(control.selectedOptions, ({ text }) => text).join('\n');
    return filled(control, shown, () => {
      for (const option of control.options) option.selected = chosen.includes(option);
    });
  }
  if (hasValue(control)) {
    const { value } = control;
    // Many show a choice beside the field, and empty the field itself.
    const shown = () => `${control.value}\n${isTextField(control) ? drawnText(surroundingsOf(control)) : ''}`;
    return filled(control, shown, () => {
      control.value = value;
    });
  }
  const editable = editableOf(control);
  if (editable) {
    const before = [...editable.childNodes].map((node) => node.cloneNode(true));
    return filled(
      editable,
      () => editable.textContent,
      () => editable.replaceChildren(...before),
    );
  }
  return drawnState(control);
}

function filled(control: HTMLElement, shown: () => string, putBack: () => void): FormerState {
  return {
    shown,
    parts: [control],
    restore() {
      putBack();
      tell(control, 'input', 'change');
    },
  };
}

/** By a press: of a box, sites listen for nothing else. */
function boxState(box: HTMLInputElement): FormerState {
  const { checked } = box;
  const restore = () => {
    if (box.checked !== checked) box.click();
  };
  return { restore, shown: () => String(box.checked), parts: [box] };
}

function radioState(radio: HTMLInputElement): FormerState {
  const { name, form } = radio;
  const all = (radio.getRootNode() as Document | ShadowRoot).querySelectorAll<HTMLInputElement>('[type=radio]');
  const parts = name ? [...all].filter((other) => other.name === name && other.form === form) : [radio];
  const chosen = () => parts.find(({ checked }) => checked);
  const before = chosen();
  return {
    parts,
    shown: () => String(parts.findIndex(({ checked }) => checked)),
    isOneWay: !before,
    restore() {
      const now = chosen();
      if (now === before) return;
      if (before) before.click();
      else if (now) {
        now.checked = false;
        tell(now, 'input', 'change');
      }
    },
  };
}

function drawnState(control: HTMLElement): FormerState {
  const chosen = () => [...control.querySelectorAll<HTMLElement>(CHOSEN)];
  const before = chosen();
  const isToggle = control.matches(TOGGLES);
  const state = () => control.ariaChecked ?? control.ariaPressed ?? '';
  const wasOn = state();
  return {
    parts: [control],
    shown: () =>
      isToggle ? state() : [control.matches(CHOICES) ? '' : drawnText(control), ...chosen().map(textOf)].join('\n'),
    restore() {
      if (isToggle && state() !== wasOn) control.click();
      if (!control.matches(CHOICES) || !control.checkVisibility()) return;
      for (const option of before) if (!chosen().includes(option)) option.click();
    },
  };
}

// biome-ignore lint/performance/useDomNodeTextContent: the closed list beside it is no part of what is shown
const drawnText = (element: HTMLElement) => element.innerText;

const textOf = ({ textContent }: HTMLElement) => textContent.trim();

/** As far as no other field stands there. */
function surroundingsOf(field: HTMLElement): HTMLElement {
  let around = field;
  for (let level = 0; level < 4; level++) {
    const { parentElement: parent } = around;
    if (!parent || parent.querySelectorAll('input:not([type="hidden"]), select, textarea').length > 1) break;
    if (parent === parent.ownerDocument.body) break;
    around = parent;
  }
  return around;
}
