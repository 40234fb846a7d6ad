import type { Token } from 'markdown-it';
import { createElement, memo, type ReactNode, use, useRef } from 'react';
import { AnswerContext } from '../answer-context.ts';
import { type LiftedText, putPicturesBack } from '../markdown/embedded-pictures.ts';
import { NOTHING_DEFINED, parsePhrase } from '../markdown/parse-markdown.ts';
import { settledLength, splitWords } from '../word-fading.tsx';
import { AddressDrawing } from './address-drawing.ts';
import { drawTokens } from './draw-tokens.ts';
import { FootnoteSign } from './footnote.tsx';
import { Formula } from './formula.tsx';

interface PhraseProps {
  readonly text: string;
  /** More of it is to come. */
  readonly grows: boolean;
  /** Its new words fade in. */
  readonly fades: boolean;
}

const NO_CONTEXT = { ...NOTHING_DEFINED, pictures: [] };

/** The text of one paragraph, heading or cell. */
export const Phrase = memo(function Phrase({ text, grows, fades }: PhraseProps) {
  const history = useRef([]);
  const context = text.includes('[') ? use(AnswerContext) : NO_CONTEXT;
  const tokens = parsePhrase(text, context, grows);
  const length = tokens.reduce((sum, { content }) => sum + content.length, 0);
  const freshFrom = fades ? settledLength(history.current, length, performance.now()) : length;
  let offset = 0;

  return drawTokens(tokens, (token, children, key) => {
    const start = offset;
    offset += token.content.length;
    if (token.type === 'text') return splitWords(token.content, start, freshFrom);
    return drawInline(token, children, key, context.pictures);
  });
});

function drawInline(
  token: Token,
  children: readonly ReactNode[],
  key: number,
  pictures: LiftedText['pictures'],
): ReactNode {
  switch (token.type) {
    case 'softbreak':
      return '\n';
    case 'hardbreak':
      return <br key={key} />;
    case 'code_inline':
      return <code key={key}>{putPicturesBack(token.content, pictures)}</code>;
    case 'formula':
      return <Formula key={key} tex={token.content} />;
    case 'note':
      return <FootnoteSign key={key} label={token.content} />;
    case 'image': {
      const { Picture, pictureUrl } = use(AddressDrawing);
      const src = pictureUrl(attribute(token, 'src'), pictures);
      return <Picture key={key} src={src} alt={token.content} arriving={token.meta?.arriving === true} />;
    }
    case 'link_open': {
      const { Link } = use(AddressDrawing);
      return (
        <Link key={key} href={attribute(token, 'href')}>
          {children}
        </Link>
      );
    }
    default:
      return createElement(token.tag, { key }, ...children);
  }
}

const attribute = (token: Token, name: string) => String(token.attrGet(name) ?? '');
