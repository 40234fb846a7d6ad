import type { HandoffDecision, StepParams } from '../../shared/cursor-step.ts';
import { boxOf } from '../spirit/box-of.ts';
import { ConfirmBubble } from '../spirit/confirm-bubble.ts';
import type { Pair } from '../spirit/spirit.ts';
import type { Stage } from './stage.ts';

const ASKED = 'Проверьте данные. Нажать может только человек.';
const UNDO = 'Отменить ввод';

/** A button that only the person may press: marked, with a word beside it, until they have decided. */
export class Handoff {
  decision: HandoffDecision | null = null;
  /** Where the person pressed. */
  pressedAt: Pair | null = null;
  private readonly stage: Stage;
  private readonly element: Element;
  private readonly name: string;
  private readonly heard = new AbortController();

  constructor(stage: Stage, element: Element, { message = ASKED, undoLabel = UNDO, okLabel }: StepParams) {
    this.stage = stage;
    this.element = element;
    const { spirit, fields, hooks } = stage;
    this.name = hooks.nameOf?.(element) ?? element.textContent.trim();
    fields.markFilled();
    element.setAttribute('data-spirit', 'await');
    const text = this.name
      ? message.replace(ASKED, () => `Проверьте данные. Нажать «${this.name}» можете только вы.`)
      : message;
    spirit.hideConfirm();
    const bubble = new ConfirmBubble(spirit.layer, element, text);
    bubble.addButton(undoLabel, () => this.decide('undo'));
    if (okLabel) bubble.addButton(okLabel, () => this.decide('ok'));
    spirit.confirm = bubble;
    // Before the page's own listeners, which may keep the press for themselves.
    element.ownerDocument.defaultView?.addEventListener(
      'click',
      (press) => {
        const isPerson = press.isTrusted && (hooks.isPerson?.() ?? true);
        if (isPerson && press.composedPath().includes(element)) this.decide('ok');
      },
      { capture: true, signal: this.heard.signal },
    );
    hooks.handoff?.({ state: 'open', name: this.name, n: 0 });
  }

  decide(decision: HandoffDecision): void {
    if (this.decision) return;
    this.decision = decision;
    const { fields, hooks, spirit } = this.stage;
    if (decision !== 'withdrawn')
      this.pressedAt = this.middleOf(decision === 'undo' ? spirit.confirm?.node : this.element);
    this.end();
    const restored = decision === 'undo' ? fields.restore() : 0;
    // Withdrawn: a later one can still give the old values back.
    if (decision === 'withdrawn') fields.clearMarks();
    else fields.forget();
    hooks.handoff?.({ state: decision, name: this.name, n: restored });
    if (this.pressedAt) hooks.spiritAt?.(...this.pressedAt);
  }

  /** Leaves nothing of it in the page, decided or not. */
  end(): void {
    this.heard.abort();
    this.element.removeAttribute('data-spirit');
    this.stage.spirit.hideConfirm();
  }

  private middleOf(pressed: Element | undefined): Pair | null {
    if (!pressed?.isConnected) return null;
    const { x, y, width, height } = boxOf(pressed);
    return [Math.round(x + width / 2), Math.round(y + height / 2)];
  }
}
