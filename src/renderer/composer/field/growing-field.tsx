import { createPiece } from '../../kit/create-piece.tsx';

/** Grows with what is written, up to 12 rows or what a low window has room for, and scrolls from there on. */
export const GrowingField = createPiece(
  'textarea',
  'growing-field',
  'field-sizing-content block max-h-[clamp(3lh,100vh-14rem,12lh)] w-full resize-none text-answer outline-none placeholder:text-placeholder',
);
