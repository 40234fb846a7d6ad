/*
 * Draws the inline content of one block: it parses the text, works out which part of it is fresh
 * and hands the tokens to drawTokens. Text goes to GrowingText with the place from which its words
 * fade, and all else to drawInline. Links and pictures are drawn by the components that the
 * AddressDrawing context gives.
 */
import type { Token } from 'markdown-it';
import { createElement, memo, type ReactNode, use, useRef } from 'react';
import { AnswerContext } from '../answer-context.ts';
import { type LiftedText, putPicturesBack } from '../markdown/embedded-pictures.ts';
import { NOTHING_DEFINED, parsePhrase } from '../markdown/parse-markdown.ts';
import { GrowingText, settledLength } from '../word-fading.tsx';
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

/** Each fresh word is an element: of a long text that comes at once, only the end fades in. */
const MOST_FADING_CHARS = 4000;
const NO_CONTEXT = { ...NOTHING_DEFINED, pictures: [] };

/** The text of one paragraph, heading or cell. */
export const Phrase = memo(function Phrase({ text, grows, fades }: PhraseProps) {
  // settledLength changes this array in place and needs the same one at every drawing.
  const history = useRef([]);
  const hasGrown = useRef(false);
  // Stays true once the text has grown or faded. Going back to plain strings at the end would
  // replace the elements under the reader.
  hasGrown.current ||= fades || grows;
  // Unlike other hooks, use may stand in a condition. A phrase without a bracket needs neither
  // notes nor pictures and so isn't redrawn when the context changes.
  const context = text.includes('[') ? use(AnswerContext) : NO_CONTEXT;
  const tokens = parsePhrase(text, context, grows);
  const length = tokens.reduce((sum, { content }) => sum + content.length, 0);
  const settled = fades ? settledLength(history.current, length, performance.now()) : length;
  // When 10 000 characters come at once, none is settled, but fading starts only at 6000. Without
  // fades, this equals the length and nothing is fresh.
  const freshFrom = Math.max(settled, length - MOST_FADING_CHARS);
  let offset = 0;

  return drawTokens(tokens, (token, children, key) => {
    const start = offset;
    // Counts the content of every token, as length does, so that both speak of the same places.
    // With freshFrom at 6000, a text that starts at 5990 fades from its tenth character on, and
    // one that starts at 6100 from 0.
    offset += token.content.length;
    if (token.type === 'text') {
      if (!hasGrown.current) return token.content;
      return <GrowingText key={key} text={token.content} freshFrom={Math.max(0, freshFrom - start)} />;
    }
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
