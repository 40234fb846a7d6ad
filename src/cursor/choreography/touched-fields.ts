import type { CursorHooks } from './cursor-hooks.ts';
import { hasValue, isSelect, isTickable, tell } from './field-kinds.ts';

interface Touched {
  /** Puts back what stood there before the agent came. */
  readonly restore: () => void;
  readonly hadText: boolean;
  /** The person has written there since: then it is theirs. */
  corrected: boolean;
  readonly unwatch: () => void;
}

/** The fields that the agent has filled, so that a person can take it all back. */
export class TouchedFields {
  private readonly touched = new Map<HTMLElement, Touched>();
  private readonly hooks: CursorHooks;
  private readonly isActing: () => boolean;
  /** The one being typed into. */
  private current: HTMLElement | null = null;
  /** Not all of the agent's text is there yet. */
  private isHalfTyped = false;

  constructor(hooks: CursorHooks, isActing: () => boolean) {
    this.hooks = hooks;
    this.isActing = isActing;
  }

  /** Before the agent's first change. */
  touch(field: HTMLElement): void {
    const known = this.touched.get(field);
    if (known && !known.corrected) return;
    // What the person has written there since would be lost, too.
    known?.unwatch();
    const heard = (event: Event) => {
      const isPerson = event.isTrusted && !this.isActing() && (this.hooks.isPerson?.() ?? true);
      const its = this.touched.get(field);
      if (isPerson && its) its.corrected = true;
    };
    field.addEventListener('input', heard);
    this.touched.set(field, {
      restore: restorer(field),
      hadText: textOf(field) !== '',
      corrected: false,
      unwatch: () => field.removeEventListener('input', heard),
    });
  }

  focus(field: HTMLElement): void {
    if (this.current && this.current !== field) this.current.setAttribute('data-spirit', 'filled');
    field.setAttribute('data-spirit', 'focus');
    this.current = field;
    this.isHalfTyped = true;
  }

  typed(): void {
    this.isHalfTyped = false;
  }

  /** Half a text is of no use to anybody: where it has taken the place of the person's own, that comes back. */
  dropHalfTyped(): void {
    const its = this.isHalfTyped && this.current ? this.touched.get(this.current) : undefined;
    this.isHalfTyped = false;
    if (its?.hadText && !its.corrected) its.restore();
  }

  /** For the person who looks them over. */
  markFilled(): void {
    for (const field of this.touched.keys()) {
      if (textOf(field)) field.setAttribute('data-spirit', 'filled');
      if (field.ownerDocument.activeElement === field) field.blur();
    }
    this.current = null;
  }

  clearMarks(): void {
    for (const field of this.touched.keys()) field.removeAttribute('data-spirit');
    this.current = null;
  }

  /** Gives the number of fields that have their old values again. */
  restore(): number {
    // The last one first: of several choices in one group each knows the one before.
    const own = [...this.touched].filter(([field, { corrected }]) => !corrected && field.isConnected).reverse();
    for (const [, { restore }] of own) restore();
    return own.length;
  }

  forget(): void {
    this.clearMarks();
    for (const { unwatch } of this.touched.values()) unwatch();
    this.touched.clear();
  }
}

const textOf = (field: HTMLElement) => (hasValue(field) ? field.value : field.textContent);

function restorer(field: HTMLElement): () => void {
  if (isTickable(field)) return ticker(field);
  const putBack = filler(field);
  return () => {
    putBack();
    tell(field, 'input', 'change');
  };
}

function filler(field: HTMLElement): () => void {
  if (isSelect(field)) {
    const chosen = [...field.options].filter((option) => option.selected);
    return () => {
      for (const option of field.options) option.selected = chosen.includes(option);
    };
  }
  if (hasValue(field)) {
    const { value } = field;
    return () => {
      field.value = value;
    };
  }
  const before = [...field.childNodes].map((node) => node.cloneNode(true));
  return () => field.replaceChildren(...before);
}

/** By a press: of a box, sites listen for nothing else. */
function ticker(box: HTMLInputElement): () => void {
  const { checked, type, name, form } = box;
  const chosen = (box.getRootNode() as Document | ShadowRoot).querySelectorAll<HTMLInputElement>(
    '[type=radio]:checked',
  );
  const before = type === 'radio' ? [...chosen].find((other) => other.name === name && other.form === form) : box;
  return () => {
    if (box.checked === checked) return;
    if (before) before.click();
    else box.checked = false;
  };
}
