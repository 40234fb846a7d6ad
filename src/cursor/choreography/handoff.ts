import type { HandoffDecision, StepParams } from '../../shared/cursor-step.ts';
import { boxOf } from '../spirit/box-of.ts';
import { ConfirmBubble } from '../spirit/confirm-bubble.ts';
import type { Pair } from '../spirit/spirit.ts';
import type { FollowedButton } from './followed-button.ts';
import type { Stage } from './stage.ts';
import type { Restored } from './touched-fields.ts';

const ASKED = 'Проверьте данные. Нажать может только человек.';
const UNDO = 'Отменить ввод';
/** A site that draws its button anew has done so by then. */
const GONE_MS = 1500;
/** Until a site has answered to the old values. */
const RESTORED_MS = 300;
const READ_MS = 5000;
const MOST_NAMED = 5;

/** A button that only the person may press: marked, with a word beside it, until they have decided. */
export class Handoff {
  decision: HandoffDecision | null = null;
  /** Where the person pressed. */
  pressedAt: Pair | null = null;
  private readonly stage: Stage;
  private readonly button: FollowedButton;
  private element: Element;
  private name: string;
  private readonly message: string;
  private heard = new AbortController();
  private missedAt: number | null = null;
  /** It isn't known yet what has come of the old values. */
  private isRestoring = false;

  constructor(
    stage: Stage,
    button: FollowedButton,
    element: Element,
    { message = ASKED, undoLabel = UNDO, okLabel }: StepParams,
  ) {
    this.stage = stage;
    this.button = button;
    this.element = element;
    const { spirit, fields, hooks } = stage;
    this.name = button.name;
    this.message = message;
    fields.markFilled(element);
    spirit.hideConfirm();
    const bubble = new ConfirmBubble(spirit.layer, element, this.textFor(this.name), fields.filled);
    bubble.addButton(undoLabel, () => this.decide('undo'));
    if (okLabel) bubble.addButton(okLabel, () => this.decide('ok'));
    spirit.confirm = bubble;
    this.listen();
    hooks.handoff?.({ state: 'open', name: this.name, n: 0 });
  }

  /** Asked each moment while the button waits. */
  isOver(): boolean {
    if (this.decision === null) this.follow();
    return this.decision !== null && !this.isRestoring;
  }

  decide(decision: HandoffDecision): void {
    if (this.decision) return;
    this.decision = decision;
    const { fields, hooks, spirit } = this.stage;
    if (decision !== 'withdrawn')
      this.pressedAt = this.middleOf(decision === 'undo' ? spirit.confirm?.node : this.element);
    this.end();
    // At its old value a site may load another page, and this one tells nothing more.
    if (decision === 'undo') hooks.handoff?.({ state: 'undoing', name: this.name, n: 0 });
    const lookAfter = decision === 'undo' ? fields.restore() : null;
    // Withdrawn: a later one can still give the old values back.
    if (decision === 'withdrawn') fields.clearMarks();
    else fields.forget();
    if (lookAfter) {
      this.isRestoring = true;
      setTimeout(() => this.tellRestored(lookAfter()), RESTORED_MS);
    } else hooks.handoff?.({ state: decision, name: this.name, n: 0 });
    if (this.pressedAt) hooks.spiritAt?.(...this.pressedAt);
  }

  /** Leaves nothing of it in the page, decided or not. */
  end(): void {
    this.heard.abort();
    this.element.removeAttribute('data-spirit');
    this.stage.spirit.hideConfirm();
  }

  private textFor(name: string): string {
    return name
      ? this.message.replace(ASKED, () => `Проверьте данные. Нажать «${name}» можете только вы.`)
      : this.message;
  }

  /** Many have a sum written on them, which goes by what is chosen. */
  private renameAfterButton(): void {
    const { name } = this.button;
    if (!name || name === this.name) return;
    this.name = name;
    this.stage.spirit.confirm?.say(this.textFor(name));
    this.stage.hooks.handoff?.({ state: 'open', name, n: 0 });
  }

  private listen(): void {
    const { element, stage } = this;
    this.heard.abort();
    this.heard = new AbortController();
    element.setAttribute('data-spirit', 'await');
    stage.spirit.showMarks(stage.hooks.everywhere?.('[data-spirit]') ?? [element]);
    // Before the page's own listeners, which may keep the press for themselves.
    element.ownerDocument.defaultView?.addEventListener(
      'click',
      (press) => {
        const isPerson = press.isTrusted && (stage.hooks.isPerson?.() ?? true);
        const now = isPerson && this.button.now(true);
        if (!now || !press.composedPath().includes(now)) return;
        this.renameAfterButton();
        this.decide('ok');
      },
      { capture: true, signal: this.heard.signal },
    );
  }

  /** A site may draw its button anew, or take it away. */
  private follow(): void {
    const element = this.button.now();
    const now = performance.now();
    if (!element) {
      this.missedAt ??= now;
      if (now - this.missedAt > GONE_MS) this.decide('withdrawn');
      return;
    }
    this.missedAt = null;
    this.renameAfterButton();
    if (element === this.element) return;
    this.element = element;
    this.stage.spirit.confirm?.pointAt(element);
    this.listen();
  }

  /** Whoever takes everything back must know what has stayed. */
  private tellRestored({ back, left }: Restored): void {
    this.isRestoring = false;
    const { spirit, hooks } = this.stage;
    const names = [...new Set(left.map((field) => hooks.fieldName?.(field) || 'поле без названия'))];
    hooks.handoff?.({ state: 'undo', name: this.name, n: back, ...(names.length > 0 && { left: names }) });
    // The agent may have handed something else over by now.
    if (spirit.confirm || back + names.length === 0) return;
    const named = names.slice(0, MOST_NAMED).map((name) => `«${name}»`);
    const more = names.length > MOST_NAMED ? ` и ещё ${names.length - MOST_NAMED}` : '';
    const text = [
      ...(back > 0 ? [`Возвращены прежние значения полей: ${back}.`] : []),
      ...(names.length > 0 ? [`Проверьте и поменяйте сами: ${named.join(', ')}${more}.`] : []),
    ];
    const bubble = new ConfirmBubble(spirit.layer, this.button.now(true) ?? this.element, text.join(' '), left);
    for (const field of left) field.setAttribute('data-spirit', 'skipped');
    const close = () => {
      if (spirit.confirm !== bubble) return;
      spirit.hideConfirm();
      for (const field of left) field.removeAttribute('data-spirit');
    };
    bubble.addButton('Понятно', close);
    spirit.confirm = bubble;
    if (names.length === 0) setTimeout(close, READ_MS);
  }

  private middleOf(pressed: Element | undefined): Pair | null {
    if (!pressed?.isConnected) return null;
    const { x, y, width, height } = boxOf(pressed);
    return [Math.round(x + width / 2), Math.round(y + height / 2)];
  }
}
