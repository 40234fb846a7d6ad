import { createPiece } from '../../kit/create-piece.tsx';

/** Grows with what is written, up to 12 rows, and scrolls from there on. */
export const GrowingField = createPiece(
  'textarea',
  'growing-field',
  'field-sizing-content block max-h-[12lh] w-full resize-none text-answer outline-none placeholder:text-placeholder',
);
