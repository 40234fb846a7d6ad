import { type ComponentProps, useMemo } from 'react';
import { withVisibleHiddenCharacters } from '../../shared/hidden-characters.ts';
import { mergeClasses } from '../kit/merge-classes.ts';

const PIECE_CHARS = 8000;

interface ExactTextProps extends Omit<ComponentProps<'section'>, 'children'> {
  readonly text: string;
}

/** What the agent is about to use, letter by letter, for the person to judge: nothing in it is hidden or left out. */
export function ExactText({ text, className, ...props }: ExactTextProps) {
  const pieces = useMemo(() => cutIntoPieces(withVisibleHiddenCharacters(text)), [text]);
  return (
    <section
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      className={mergeClasses(
        'max-h-[clamp(5rem,50cqh-10rem,10rem)] shrink-0 overflow-y-auto rounded-control bg-muted/70 px-3 py-2 text-small',
        className,
      )}
      {...props}
    >
      <pre className="[tab-size:4] wrap-anywhere whitespace-pre-wrap">
        {pieces.map((piece, index) => (
          // Of a long text, what is far from the view isn't laid out; its end always is, so that one knows when it is reached.
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a piece is its place
            key={index}
            style={{ containIntrinsicHeight: `auto ${piece.split('\n').length - 1}lh` }}
            className="block nth-last-[n+3]:[content-visibility:auto]"
          >
            {piece}
          </span>
        ))}
      </pre>
    </section>
  );
}

/** At line ends; a line that is much too long breaks anyway. */
function cutIntoPieces(text: string): readonly string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; ) {
    const lineEnd = text.indexOf('\n', start + PIECE_CHARS);
    let end = Math.min(lineEnd === -1 ? text.length : lineEnd + 1, start + 2 * PIECE_CHARS);
    // A sign of two halves stays whole.
    if (end < text.length && (text.codePointAt(end - 1) ?? 0) > 0xffff) end += 1;
    pieces.push(text.slice(start, end));
    start = end;
  }
  return pieces;
}
