import { extendTailwindMerge } from 'tailwind-merge';

/** Joins class names; where two set the same property, the later one holds. */
export const mergeClasses = extendTailwindMerge({
  extend: {
    // The sizes of the theme that Tailwind doesn't know by itself.
    theme: {
      text: ['caption', 'small', 'answer', 'title', 'greeting'],
      radius: ['control', 'card', 'box'],
      shadow: ['raised', 'floating'],
      container: ['form', 'column', 'prose'],
    },
  },
});
