import './answer.css';
import { memo, useId, useMemo, useState } from 'react';
import { useReducedMotion } from '../kit/use-media-query.ts';
import { AnswerContext } from './answer-context.ts';
import { AnswerCode } from './code/answer-code.tsx';
import { drawBlocks } from './drawing/draw-blocks.tsx';
import { Footnote } from './drawing/footnote.tsx';
import { expectFormula } from './drawing/formula.tsx';
import { answerSource } from './markdown/answer-source.ts';
import { closeBrokenPictures, type LiftedText, liftEmbeddedPictures } from './markdown/embedded-pictures.ts';
import { fencedCode } from './markdown/fences.ts';
import { createBlockSplitter } from './markdown/markdown-blocks.ts';
import { readDefinitions } from './markdown/parse-markdown.ts';
import { createBlockReader } from './markdown/read-blocks.ts';
import { useLingering, WORD_FADE_MS } from './word-fading.tsx';

interface AnswerMarkdownProps {
  readonly text: string;
  /** The same text, where its pictures have been taken out already. */
  readonly lifted?: LiftedText | undefined;
  /** The answer is still being written. */
  readonly running: boolean;
  readonly status: string;
}

/** An answer's text. While it grows, only its last block is read and drawn again. */
export function AnswerMarkdown({ text, lifted, running, status }: AnswerMarkdownProps) {
  const [split] = useState(createBlockSplitter);
  const { markdown, pictures } = useMemo(() => lifted ?? liftEmbeddedPictures(text), [lifted, text]);
  const { runs, definitions } = split(markdown, running);
  const reducedMotion = useReducedMotion();
  const fades = useLingering(running, WORD_FADE_MS) && !reducedMotion;
  const id = useId();
  const defined = useMemo(() => readDefinitions(definitions, running), [definitions, running]);
  const context = useMemo(() => ({ ...defined, pictures, id }), [defined, pictures, id]);
  return (
    <AnswerContext value={context}>
      <div className="answer" data-status={status} data-find-text="">
        {runs.map((blocks, index) => {
          const last = index === runs.length - 1;
          // biome-ignore lint/suspicious/noArrayIndexKey: a growing text never moves a block
          return <BlockRun key={index} blocks={blocks} grows={last && running} fades={last && fades} />;
        })}
      </div>
    </AnswerContext>
  );
}

interface BlockRunProps {
  readonly blocks: readonly string[];
  readonly grows: boolean;
  readonly fades: boolean;
}

const BlockRun = memo(function BlockRun({ blocks, grows, fades }: BlockRunProps) {
  return (
    <div>
      {blocks.map((source, index) => {
        const last = index === blocks.length - 1;
        // biome-ignore lint/suspicious/noArrayIndexKey: a growing text never moves a block
        return <AnswerBlock key={index} source={source} grows={last && grows} fades={last && fades} />;
      })}
    </div>
  );
});

const FOOTNOTE = /^\[\^([^\]\s]+)\]:[ \t]*/;

interface AnswerBlockProps {
  readonly source: string;
  /** More of it is to come. */
  readonly grows: boolean;
  /** Its new words fade in. */
  readonly fades: boolean;
}

/** One block of an answer's Markdown, read and drawn anew only when it changes itself. */
const AnswerBlock = memo(function AnswerBlock({ source, grows, fades }: AnswerBlockProps) {
  const [read] = useState(createBlockReader);
  const code = fencedCode(source, grows);
  if (code) return <AnswerCode {...code} />;

  const [mark, label] = FOOTNOTE.exec(source) ?? [];
  if (mark && label) {
    const text = source.slice(mark.length).replace(/^ {1,4}/gm, '');
    return (
      <Footnote label={label}>
        <AnswerBlock source={text} grows={grows} fades={fades} />
      </Footnote>
    );
  }

  const closed = closeBrokenPictures(source, grows);
  const { markdown, heldChars, openFence = false } = answerSource(closed, grows);
  if (heldChars > 0) expectFormula(closed.slice(-heldChars));
  return drawBlocks(read(markdown), { grows, fades, openFence });
});
