import './answer.css';
import { memo, useId, useMemo, useState } from 'react';
import { useReducedMotion } from '../kit/use-reduced-motion.ts';
import { AnswerBlock } from './answer-block.tsx';
import { AnswerContext } from './answer-context.ts';
import { WORD_FADE_MS } from './fading/settled-length.ts';
import { useLingering } from './fading/use-lingering.ts';
import { readDefinitions } from './parsing/parse-markdown.ts';
import { createBlockSplitter } from './source/markdown-blocks.ts';

interface AnswerMarkdownProps {
  readonly text: string;
  /** The answer is still being written. */
  readonly running: boolean;
  readonly status: string;
}

/** An answer's text. While it grows, only its last block is read and drawn again. */
export function AnswerMarkdown({ text, running, status }: AnswerMarkdownProps) {
  const [split] = useState(createBlockSplitter);
  const { runs, definitions } = split(text, running);
  const reducedMotion = useReducedMotion();
  const fades = useLingering(running, WORD_FADE_MS) && !reducedMotion;
  const id = useId();
  const context = useMemo(() => ({ ...readDefinitions(definitions, running), id }), [definitions, running, id]);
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
        // biome-ignore lint/suspicious/noArrayIndexKey: as above
        return <AnswerBlock key={index} source={source} grows={last && grows} fades={last && fades} />;
      })}
    </div>
  );
});
