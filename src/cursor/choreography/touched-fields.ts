import type { CursorHooks } from './cursor-hooks.ts';
import { hasValue, isTickable } from './field-kinds.ts';
import { type FormerState, formerState } from './former-state.ts';

interface Touched {
  readonly former: FormerState;
  /** What it showed before the agent came. */
  readonly before: string;
  readonly hadText: boolean;
  /** The person has changed it since: then it is theirs. */
  corrected: boolean;
  readonly unwatch: () => void;
}

/** What has come of putting the old values back. */
export interface Restored {
  readonly back: number;
  /** They stand as the agent left them, or nobody can tell. */
  readonly left: readonly HTMLElement[];
}

const SKIPPED = 'skipped';

const BUTTONS = 'button, a, input, [role="button"]';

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
    const [key, known] = [...this.touched].find(([, { former }]) => former.parts.includes(field)) ?? [field];
    if (known && !known.corrected) return;
    // What the person has written there since would be lost, too.
    known?.unwatch();
    this.touched.delete(key);
    const unheard = new AbortController();
    const heard = (event: Event) => {
      const isPerson = event.isTrusted && !this.isActing() && (this.hooks.isPerson?.() ?? true);
      const its = this.touched.get(field);
      if (isPerson && its) its.corrected = true;
    };
    const former = formerState(field);
    const change = hasValue(field) || field.isContentEditable ? 'input' : 'click';
    for (const part of former.parts) part.addEventListener(change, heard, { signal: unheard.signal });
    this.touched.set(field, {
      former,
      before: former.shown(),
      hadText: textOf(field) !== '',
      corrected: false,
      unwatch: () => unheard.abort(),
    });
  }

  focus(field: HTMLElement): void {
    if (this.current && this.current !== field) mark(this.current, 'filled');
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
    if (its?.hadText && !its.corrected) its.former.restore();
  }

  /** For the person who looks them over, and presses `next`. */
  markFilled(next: Element): void {
    for (const field of this.filled) mark(field, 'filled');
    for (const field of this.touched.keys()) {
      // What is to be pressed may stand in the list that it has opened.
      const isChoosing = field.getAttribute('aria-expanded') === 'true' && !next.closest(BUTTONS);
      if (field.ownerDocument.activeElement === field && !isChoosing) field.blur();
    }
    this.current = null;
  }

  /** Those that hold something. */
  get filled(): readonly HTMLElement[] {
    return [...this.touched].flatMap(([field, { former, before }]) => {
      if (isTickable(field)) return field.type === 'radio' ? former.parts.filter(isChosen) : field;
      const isDrawn = !hasValue(field) && !field.isContentEditable;
      return (isDrawn ? former.shown() !== before : textOf(field)) ? field : [];
    });
  }

  clearMarks(): void {
    for (const { former } of this.touched.values()) for (const part of former.parts) mark(part, null);
    this.current = null;
  }

  /** Puts their old values back. What has come of that shows a moment later: sites have a mind of their own. */
  restore(): () => Restored {
    // The last one first: a choice may have brought the fields after it.
    const own = [...this.touched].filter(([field, { corrected }]) => !corrected && field.isConnected).reverse();
    const changed = own.flatMap(([field, { former, before }]) => {
      const filled = former.shown();
      return filled === before ? [] : { field, former, filled };
    });
    for (const [, { former }] of own) former.restore();
    return () => {
      const left = changed.filter(
        ({ field, former, filled }) =>
          field.isConnected &&
          (hasValue(field) || field.checkVisibility()) &&
          (former.isOneWay || former.shown() === filled),
      );
      return { back: changed.length - left.length, left: left.map(({ field }) => field).reverse() };
    };
  }

  forget(): void {
    this.clearMarks();
    for (const { unwatch } of this.touched.values()) unwatch();
    this.touched.clear();
  }
}

/** What is left to the person keeps its own mark. */
function mark(field: HTMLElement, state: 'filled' | null): void {
  if (field.getAttribute('data-spirit') === SKIPPED) return;
  if (state) field.setAttribute('data-spirit', state);
  else field.removeAttribute('data-spirit');
}

const isChosen = (part: HTMLElement) => isTickable(part) && part.checked;

const textOf = (field: HTMLElement) => (hasValue(field) ? field.value : field.textContent);
