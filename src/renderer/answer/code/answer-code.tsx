/*
 * Draws a fenced block as a figure with its language, a copy button and coloured code, or as a
 * diagram if the language is mermaid. The text first gets back the pictures that were lifted out
 * of the answer, then goes through a reader that returns it in chunks. That reader lives as long
 * as its grammar, so while code grows the finished chunks stay the same records and are not drawn
 * again.
 */
import { memo, use, useMemo, useRef } from 'react';
import { CopyButton } from '../../kit/copy-button.tsx';
import { copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import { useKeyboardScroll } from '../../kit/use-keyboard-scroll.ts';
import { useSeen } from '../../kit/use-seen.ts';
import { useLater } from '../../state/later.ts';
import { AnswerContext } from '../answer-context.ts';
import { AnswerDiagram, DiagramPlaceholder } from '../diagram/answer-diagram.tsx';
import { putPicturesBack } from '../markdown/embedded-pictures.ts';
import { grammarOf } from './grammars.ts';
import { type CodeChunk, createCodeReader } from './read-code.ts';

interface AnswerCodeProps {
  readonly info: string;
  readonly code: string;
  /** Its end is still to come. */
  readonly open: boolean;
}

/** A block of code, or the diagram that it describes. */
export function AnswerCode(block: AnswerCodeProps) {
  if (languageOf(block.info) !== 'mermaid') return <CodeText {...block} />;
  // Unfinished source is not handed to the diagram.
  if (block.open) return <DiagramPlaceholder />;
  return (
    <AnswerDiagram source={block.code}>
      <div data-answer-diagram-source="">
        <CodeText {...block} />
      </div>
    </AnswerDiagram>
  );
}

/**
 * The name ends at a space, brace, comma or colon: "python {1,3}" gives "python", and an empty
 * info gives "".
 */
const languageOf = (info: string) => /^[^\s{,:]*/.exec(info)?.[0] ?? '';

/** It gets its colours when it comes into view. */
function CodeText({ info, code: lifted, open }: AnswerCodeProps) {
  // Unlike other hooks, use may be called under a condition. The copy button gets the restored
  // text too.
  const code = lifted.includes('embedded-picture-') ? putPicturesBack(lifted, use(AnswerContext).pictures) : lifted;
  const place = useRef<HTMLElement>(null);
  const seen = useSeen(place);
  const lines = useRef<HTMLElement>(null);
  useKeyboardScroll(lines);
  const language = languageOf(info);
  const grammar = useLater(seen ? grammarOf(language) : null);
  // The reader remembers what it has read, so it must outlive a render; a new grammar needs a new
  // one, since finished chunks keep their old colours.
  const read = useMemo(() => createCodeReader(grammar), [grammar]);
  return (
    <figure ref={place} className="answer-code">
      <figcaption data-find-skip="">
        <span>{language}</span>
        <CopyButton label="Копировать" disabled={open} copy={() => copyToClipboard(code.trimEnd())} />
      </figcaption>
      <pre>
        <code ref={lines}>
          {read(code).map((chunk, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: growing code never moves a line
            <Chunk key={index} chunk={chunk} />
          ))}
        </code>
      </pre>
    </figure>
  );
}

/**
 * The memo works because a full chunk is the same object on the next read.
 */
const Chunk = memo(function Chunk({ chunk }: { readonly chunk: CodeChunk }) {
  return (
    <span>
      {chunk.map(({ text, tint }, index) =>
        tint ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: growing code never moves what is coloured
          <span key={index} className={tint}>
            {text}
          </span>
        ) : (
          text
        ),
      )}
    </span>
  );
});
