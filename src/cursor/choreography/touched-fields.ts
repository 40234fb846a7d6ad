import type { CursorHooks } from './cursor-hooks.ts';
import { hasValue, isSelect, tell } from './field-kinds.ts';

interface Touched {
  /** Puts back what stood there before the agent came. */
  readonly restore: () => void;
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

  constructor(hooks: CursorHooks, isActing: () => boolean) {
    this.hooks = hooks;
    this.isActing = isActing;
  }

  /** Before the agent's first change. */
  touch(field: HTMLElement): void {
    const known = this.touched.get(field);
    if (known) {
      known.corrected = false;
      return;
    }
    const heard = (event: Event) => {
      const isPerson = event.isTrusted && !this.isActing() && (this.hooks.isPerson?.() ?? true);
      const its = this.touched.get(field);
      if (isPerson && its) its.corrected = true;
    };
    field.addEventListener('input', heard);
    this.touched.set(field, {
      restore: restorer(field),
      corrected: false,
      unwatch: () => field.removeEventListener('input', heard),
    });
  }

  focus(field: HTMLElement): void {
    if (this.current && this.current !== field) this.current.setAttribute('data-spirit', 'filled');
    field.setAttribute('data-spirit', 'focus');
    this.current = field;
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
    let restored = 0;
    for (const [field, { restore, corrected }] of this.touched) {
      if (corrected || !field.isConnected) continue;
      restore();
      tell(field, 'input', 'change');
      restored += 1;
    }
    return restored;
  }

  forget(): void {
    this.clearMarks();
    for (const { unwatch } of this.touched.values()) unwatch();
    this.touched.clear();
  }
}

const textOf = (field: HTMLElement) => (hasValue(field) ? field.value : field.textContent);

function restorer(field: HTMLElement): () => void {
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
