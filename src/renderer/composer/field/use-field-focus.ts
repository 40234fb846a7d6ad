import { type RefObject, useEffect, useRef } from 'react';
import { focusTaken } from '../../kit/focus-return.ts';

/** The focus goes into the field when it appears, or as soon as it can be used, unless the person went elsewhere. */
export function useFieldFocus(field: RefObject<HTMLTextAreaElement | null>, disabled: boolean): void {
  // A text that waits here is written on from its end.
  useEffect(() => {
    const end = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(end, end);
  }, [field]);

  const waitingSince = useRef<Element | null>(null);
  useEffect(() => {
    const focused = document.activeElement;
    if (disabled) waitingSince.current = focused;
    else if (!focusTaken() || [null, focused].includes(waitingSince.current)) field.current?.focus();
  }, [field, disabled]);
}
