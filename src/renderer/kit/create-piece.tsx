import type { ComponentProps, ElementType } from 'react';
import { mergeClasses } from './merge-classes.ts';

/** Gives an element or a primitive its mark and its look, and passes on all that it takes. */
export function createPiece<Base extends ElementType>(base: Base, slot: string, look = '') {
  const Element: ElementType = base;
  // biome-ignore lint/correctness/noComponentHookFactories: pieces are made once, when their file is loaded
  function Piece({ className, ...props }: ComponentProps<Base>) {
    return <Element data-slot={slot} className={mergeClasses(look, className)} {...props} />;
  }
  Piece.displayName = slot;
  return Piece;
}
