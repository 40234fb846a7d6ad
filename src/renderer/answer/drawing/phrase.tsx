import Picture from 'lucide-react/icons/image';
import type { Token } from 'markdown-it';
import { createElement, memo, type ReactNode, use, useRef } from 'react';
import { AnswerContext } from '../answer-context.ts';
import { answerUrlTransform } from '../markdown/embedded-pictures.ts';
import { NOTHING_DEFINED, parsePhrase } from '../markdown/parse-markdown.ts';
import { settledLength, splitWords } from '../word-fading.tsx';
import { AnswerLink } from './answer-link.tsx';
import { drawTokens } from './draw-tokens.ts';
import { FootnoteSign } from './footnote.tsx';
import { Formula } from './formula.tsx';

interface PhraseProps {
  readonly text: string;
  /** More of it is to come. */
  readonly grows: boolean;
  /** Its new words fade in. */
  readonly fades: boolean;
  readonly pictures: readonly (string | null)[];
}

/** The text of one paragraph, heading or cell. */
export const Phrase = memo(function Phrase({ text, grows, fades, pictures }: PhraseProps) {
  const history = useRef([]);
  const tokens = parsePhrase(text, text.includes('[') ? use(AnswerContext) : NOTHING_DEFINED, grows);
  const length = tokens.reduce((sum, { content }) => sum + content.length, 0);
  const freshFrom = fades ? settledLength(history.current, length, performance.now()) : length;
  let offset = 0;

  return drawTokens(tokens, (token, children, key) => {
    const start = offset;
    offset += token.content.length;
    if (token.type === 'text') return splitWords(token.content, start, freshFrom);
    return drawInline(token, children, key, pictures);
  });
});

function drawInline(
  token: Token,
  children: readonly ReactNode[],
  key: number,
  pictures: PhraseProps['pictures'],
): ReactNode {
  switch (token.type) {
    case 'softbreak':
      return '\n';
    case 'hardbreak':
      return <br key={key} />;
    case 'code_inline':
      return <code key={key}>{token.content}</code>;
    case 'formula':
      return <Formula key={key} tex={token.content} />;
    case 'note':
      return <FootnoteSign key={key} label={token.content} />;
    case 'image':
      return <AnswerImage key={key} src={answerUrlTransform(attribute(token, 'src'), pictures)} alt={token.content} />;
    case 'link_open':
      return (
        <AnswerLink key={key} href={attribute(token, 'href')}>
          {children}
        </AnswerLink>
      );
    default:
      return createElement(token.tag, { key }, ...children);
  }
}

const attribute = (token: Token, name: string) => String(token.attrGet(name) ?? '');

/** Stands for a picture by its name. */
function AnswerImage({ src, alt }: { readonly src: string; readonly alt: string }) {
  if (!src)
    return (
      <span data-find-skip="" className="text-muted-foreground">
        Картинка недоступна
      </span>
    );
  return (
    <span className="answer-picture">
      <Picture aria-hidden="true" size="1em" />
      {alt || 'Картинка'}
    </span>
  );
}
