/*
 * Draws a formula with KaTeX, which is loaded only when it is needed. Until it is there, the span
 * stays empty but already has its label for screen readers and about the room that the formula
 * will take.
 */
import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import { keepScrollable } from '../../kit/use-keyboard-scroll.ts';
import { createLater, useLater } from '../../state/later.ts';

const typesetter = createLater(async () => {
  // The fonts are awaited before the function is handed out, so that no formula is drawn without
  // them.
  const { typesetFormula, loadFormulaFonts } = await import('./typeset-formula.ts');
  await loadFormulaFonts();
  return typesetFormula;
});

/** Gets ready for a formula that is still being written. */
export function expectFormula(heldText: string): void {
  if (/^(?:\$|\\[([])/.test(heldText)) typesetter.prepare();
}

interface FormulaProps {
  readonly tex: string;
  /** It stands on lines of its own. */
  readonly display?: boolean;
}

export function Formula({ tex, display = false }: FormulaProps) {
  const typeset = useLater(typesetter);
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    if (!place.current || !typeset) return;
    typeset(tex, place.current, display);
    const { firstElementChild: drawn } = place.current;
    // Only a formula on its own lines can be scrolled by keyboard; what keepScrollable returns
    // serves as the effect's cleanup.
    return display && drawn ? keepScrollable(drawn) : undefined;
  }, [typeset, tex, display]);
  return (
    <span
      ref={place}
      role="math"
      aria-label={tex}
      className={display ? 'answer-display-formula' : 'answer-formula'}
      style={roomFor(tex, display, typeset !== null)}
    />
  );
}

const TALL = /\\(?:[dt]?frac|sum|prod|int|oint|lim|binom|over|under)/;

/** About what the formula will take up, so that nothing moves when it is drawn. */
function roomFor(tex: string, display: boolean, drawn: boolean): CSSProperties | undefined {
  if (display) return { minHeight: `${0.9 + (TALL.test(tex) ? 2.7 : 1.7) * tex.split('\\\\').length}em` };
  return drawn ? undefined : { minWidth: `${tex.replace(/\\[a-z]+|[\\{}^_\s]/gi, '').length * 0.6}em` };
}
