import 'katex/dist/katex.min.css';
import { render } from 'katex';
import { withWordsAsText } from './formula-words.ts';

const MAX_SIZE_EM = 20;

/** Draws a formula into a place; one that can't be read stands there as it was written. */
export function typesetFormula(tex: string, place: HTMLElement, displayMode: boolean): void {
  render(withWordsAsText(tex), place, {
    displayMode,
    output: 'html',
    throwOnError: false,
    errorColor: 'inherit',
    strict: false,
    maxSize: MAX_SIZE_EM,
  });
}

/** Letters of the most common formulas, so that none appears in another font first. */
export async function loadFormulaFonts(): Promise<void> {
  await Promise.all(['1em KaTeX_Main', 'italic 1em KaTeX_Math'].map((font) => document.fonts.load(font)));
}
