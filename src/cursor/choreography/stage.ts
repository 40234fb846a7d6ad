import type { NativeInput } from '../../shared/cursor-step.ts';
import { Spirit, type SpiritOptions } from '../spirit/spirit.ts';
import type { CursorHooks } from './cursor-hooks.ts';
import { isDateField, isTextField } from './field-kinds.ts';
import { TouchedFields } from './touched-fields.ts';

const NOT_TYPED = /^(?:range|checkbox|radio|file)$/;
/** Steps that change nothing in the page. */
const IDLE_STEPS = /^(?:handoff|hide|reveal|show|think|wait|waitFor)$/;

/** Where the cursor plays, and the ways in which it reaches the page. */
export class Stage {
  readonly spirit: Spirit;
  readonly hooks: CursorHooks;
  readonly fields: TouchedFields;
  /** Then the page's own events serve until the next act. */
  nativeFailed = false;
  mainOff = false;
  private release: (() => void) | null = null;

  constructor(hooks: CursorHooks, options: SpiritOptions) {
    this.hooks = hooks;
    this.spirit = new Spirit(options);
    this.fields = new TouchedFields(hooks, () => !IDLE_STEPS.test(this.spirit.cur?.cmd ?? 'wait'));
  }

  get nativeOn(): boolean {
    return this.hooks.native !== undefined && !this.nativeFailed;
  }

  /** True when real input was asked for. `onFail`: it will not come. */
  native(input: NativeInput, onFail?: () => void): boolean {
    if (!this.hooks.native || this.nativeFailed) return false;
    try {
      return this.hooks.native(input, () => {
        this.nativeFailed = true;
        onFail?.();
      });
    } catch {
      this.nativeFailed = true;
      return false;
    }
  }

  mainType(field: HTMLElement, text: string, replace: boolean): boolean {
    const { mainType } = this.hooks;
    if (this.mainOff || !mainType || !isTextField(field) || isDateField(field) || NOT_TYPED.test(field.type))
      return false;
    try {
      return mainType(field, text, replace);
    } catch {
      this.mainOff = true;
      return false;
    }
  }

  /** Presses the button of the mouse and keeps it down until `letGo`. */
  hold(down: () => void, up: () => void): void {
    this.letGo();
    down();
    this.release = up;
  }

  /** Also when an act is broken off: else the next move of the mouse would go on dragging. */
  letGo(): void {
    const { release } = this;
    this.release = null;
    release?.();
  }
}
