import type { KeyboardEvent } from 'react';

/** For a field in which Enter ends the writing and Escape gives it up. */
export const endOnKeys =
  <Field extends Element>(save: (field: Field) => unknown, giveUp: () => unknown) =>
  (event: KeyboardEvent<Field>): void => {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The key isn't meant for what takes the focus afterwards, nor for what lies around.
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Enter') save(event.currentTarget);
    else giveUp();
  };
