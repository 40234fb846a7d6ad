import type { CursorHooks } from './cursor-hooks.ts';
import { isDrawn } from './step-target.ts';

const LOOK_MS = 100;

/** A button of the page, also once the site has drawn it anew. */
export class FollowedButton {
  /** As it was called last. */
  name: string;
  private readonly hooks: CursorHooks;
  private element: Element;
  /** What stood beside it under the same name, and isn't it. */
  private readonly others: WeakSet<Element>;
  private lookedAt = performance.now();

  constructor(hooks: CursorHooks, element: Element) {
    this.hooks = hooks;
    this.element = element;
    this.name = this.nameOf(element);
    this.others = new WeakSet(this.alike().filter((other) => other !== element && isDrawn(other)));
  }

  /** Null while there is none. `isUrgent`: also right after it was looked for. */
  now(isUrgent = false): Element | null {
    const isThere = isDrawn(this.element);
    const now = performance.now();
    if (!isUrgent && now - this.lookedAt < LOOK_MS) return isThere ? this.element : null;
    this.lookedAt = now;
    if (isThere) {
      this.name = this.nameOf(this.element);
      return this.element;
    }
    const anew = this.alike().find(
      (other) => !this.others.has(other) && isDrawn(other) && this.nameOf(other) === this.name,
    );
    if (anew) this.element = anew;
    return anew ?? null;
  }

  private alike(): Element[] {
    const { localName } = this.element;
    return [...(this.hooks.everywhere?.(localName) ?? document.querySelectorAll(localName))];
  }

  private nameOf(element: Element): string {
    return this.hooks.nameOf?.(element) ?? element.textContent.trim();
  }
}
