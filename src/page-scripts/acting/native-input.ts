import type { CursorHooks } from '../../cursor/choreography/cursor-hooks.ts';
import type { PageRuntime } from '../commands/page-commands.ts';
import { raiseGuard } from './submission-guard.ts';

const FAILS_KEPT = 400;

/** Asks the main process for input that a page can't tell from a person's. */
export function createNativeInput({ post }: Pick<PageRuntime, 'post'>) {
  /** What to do instead, by the number of the request, oldest first. Most requests never need it. */
  const fallbacks = new Map<number, () => void>();
  let requests = 0;
  const native: NonNullable<CursorHooks['native']> = (input, onFail) => {
    requests += 1;
    fallbacks.set(requests, onFail);
    for (const oldest of fallbacks.keys()) {
      if (fallbacks.size <= FAILS_KEPT) break;
      fallbacks.delete(oldest);
    }
    raiseGuard();
    post({ kind: 'native', id: requests, ...input });
    return true;
  };
  return {
    native,
    fail(id: number) {
      const fallBack = fallbacks.get(id);
      fallbacks.delete(id);
      fallBack?.();
    },
  };
}

/** Types by the setter of the field's class: a page may have put another on the field, to watch or to refuse. */
export function typeByValue(field: HTMLElement, text: string, replace: boolean): boolean {
  if (field.ownerDocument.activeElement !== field) field.focus();
  const setter = (
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value') ??
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')
  )?.set;
  if (!setter) return false;
  setter.call(field, replace ? text : (field as HTMLInputElement).value + text);
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }));
  return true;
}
