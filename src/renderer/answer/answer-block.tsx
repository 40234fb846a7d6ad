/*
 * Draws one block by trying the special forms first: fenced code, then a footnote, whose text goes
 * through the same component again. What is left has its embedded pictures lifted out before it is
 * parsed and drawn.
 */
import { memo } from 'react';
import { AnswerCode } from './code/answer-code.tsx';
import { drawBlocks } from './drawing/draw-blocks.tsx';
import { Footnote } from './drawing/footnote.tsx';
import { expectFormula } from './drawing/formula.tsx';
import { parseBlocks } from './parsing/parse-markdown.ts';
import { answerSource } from './source/answer-source.ts';
import { liftEmbeddedPictures } from './source/embedded-pictures.ts';
import { fencedCode } from './source/fenced-code.ts';

const FOOTNOTE = /^\[\^([^\]\s]+)\]:[ \t]*/;

interface AnswerBlockProps {
  readonly source: string;
  /** More of it is to come. */
  readonly grows: boolean;
  /** Its new words fade in. */
  readonly fades: boolean;
}

/** One block of an answer's Markdown, read and drawn anew only when it changes itself. */
export const AnswerBlock = memo(function AnswerBlock({ source, grows, fades }: AnswerBlockProps) {
  const code = fencedCode(source, grows);
  if (code) return <AnswerCode {...code} />;

  const [mark, label] = FOOTNOTE.exec(source) ?? [];
  if (mark && label) {
    // Takes up to four leading spaces off each line, so "    more" becomes "more" and isn't read
    // as indented code.
    const text = source.slice(mark.length).replace(/^ {1,4}/gm, '');
    return (
      <Footnote label={label}>
        <AnswerBlock source={text} grows={grows} fades={fades} />
      </Footnote>
    );
  }

  const { markdown: lifted, pictures } = liftEmbeddedPictures(source, grows);
  const { markdown, heldChars, openFence = false } = answerSource(lifted, grows);
  // The check matters: slice(-0) would give the whole text instead of none.
  if (heldChars > 0) expectFormula(lifted.slice(-heldChars));
  return drawBlocks(parseBlocks(markdown), { grows, fades, openFence, pictures });
});
