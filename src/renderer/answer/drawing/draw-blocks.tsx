/*
 * Turns the block tokens of a parsed answer into React elements. drawTokens walks the tokens and
 * draws children before the element around them; the switch here picks a component for each kind,
 * and drawElement takes whatever has none of its own. The text of a paragraph, heading or cell
 * goes to Phrase, code to AnswerCode. Table bodies are split into groups of rows, and each group
 * comes back through drawBlocks, so a growing table redraws little.
 */
import type { Token } from 'markdown-it';
import { createElement, Fragment, memo, type ReactNode } from 'react';
import { AnswerCode } from '../code/answer-code.tsx';
import { rowsOf, type TableRows } from '../markdown/read-blocks.ts';
import { AnswerTable } from './answer-table.tsx';
import { drawTokens } from './draw-tokens.ts';
import { Formula } from './formula.tsx';
import { Phrase } from './phrase.tsx';

interface BlockLook {
  /** More of the last phrase is to come. */
  readonly grows: boolean;
  /** New words fade in. */
  readonly fades: boolean;
  readonly openFence: boolean;
}

export function drawBlocks(tokens: readonly Token[], { grows, fades, openFence }: BlockLook): ReactNode {
  // Only one token can be the growing one. Inline tokens without text are passed over, and a table
  // body counts as a phrase here because its rows are taken out of it by rowsOf and aren't in this
  // list.
  const last = tokens.findLast(({ type, content }) => (type === 'inline' && content) || type === 'tbody_open');
  const growing = grows ? last : undefined;
  // The text of the inline token drawn last. A cell is drawn after its content, so td_open finds
  // its own text here; this rests on the order in which drawTokens calls back.
  let phrase = '';
  // Only a fence can be open, and only the last one; a code_block has no closing marks to wait
  // for.
  const openCode = openFence ? tokens.findLast(({ type }) => type === 'fence') : undefined;
  return drawTokens(tokens, (token, children, key) => {
    switch (token.type) {
      case 'inline':
        phrase = token.content;
        return <Phrase key={key} text={token.content} grows={token === growing} fades={fades} />;
      case 'fence':
      case 'code_block':
        return <AnswerCode key={key} info={token.info.trim()} code={token.content} open={token === openCode} />;
      case 'formula':
        return <Formula key={key} tex={token.content} display />;
      case 'table_open':
        return <AnswerTable key={key}>{children}</AnswerTable>;
      // Each group of rows becomes a tbody of its own. Of four groups in a growing table, only
      // index 3 grows, but 2 and 3 may both fade: the words of a group that has just been finished
      // may still be fading in.
      case 'tbody_open':
        return (
          <Fragment key={key}>
            {rowsOf(token).map((rows, index, all) => (
              <Rows
                // biome-ignore lint/suspicious/noArrayIndexKey: a growing table never moves a row
                key={index}
                rows={rows}
                grows={token === growing && index === all.length - 1}
                fades={fades && index >= all.length - 2}
              />
            ))}
          </Fragment>
        );
      case 'list_item_open':
        return (
          <ListItem key={key} checked={token.meta?.checked}>
            {children}
          </ListItem>
        );
      case 'details_open':
        return (
          <details key={key} open>
            {children}
          </details>
        );
      case 'paragraph_open':
        // The parser hides the paragraphs of a tight list; their content then stands in the item
        // without a p around it.
        return token.hidden ? <Fragment key={key}>{children}</Fragment> : <p key={key}>{children}</p>;
      case 'td_open':
        return drawElement(token, children, key, breakingOf(phrase));
      default:
        return drawElement(token, children, key);
    }
  });
}

/** «−1 235 млн ₽», «12 мая 2025». */
const FIGURE = /^[^\p{L}\d]{0,3}\d[\d\s.,:/–−-]*(?:\S{1,9}(?:\s\S{1,5})?)?$/u;
const MOST_FIGURE_CHARS = 20;
const LONG_WORD = /\S{25}/;

/** A cell with a figure never breaks, which would part it from its unit; an address or a file name may, anywhere. */
function breakingOf(phrase: string): 'never' | 'anywhere' | undefined {
  // Marks of emphasis and code aren't seen by the reader, so they don't count: «**1 235 млн ₽**»
  // is measured as 11 characters, fits the limit of 20 and never breaks. A longer figure falls
  // through to the test for long words.
  const text = phrase.replace(/[*_`]+/g, '');
  if (text.length <= MOST_FIGURE_CHARS && FIGURE.test(text)) return 'never';
  return LONG_WORD.test(text) ? 'anywhere' : undefined;
}

interface RowsProps extends Pick<BlockLook, 'grows' | 'fades'> {
  readonly rows: TableRows;
}

/** Some rows of a table. Those that are finished aren't drawn again when further ones come. */
const Rows = memo(function Rows({ rows, ...look }: RowsProps) {
  // memo compares the props one by one, so a group is skipped only while rows is the same object
  // and both flags are unchanged.
  return <tbody>{drawBlocks(rows, { ...look, openFence: false })}</tbody>;
});

function drawElement(token: Token, children: readonly ReactNode[], key: number, breaking?: string): ReactNode {
  const start = token.attrGet('start') ?? undefined;
  // A token without a style gives the string "null", which doesn't match, so React leaves the
  // attribute out. For "text-align:right" it becomes "right".
  const align = /text-align:(\w+)/.exec(String(token.attrGet('style')))?.[1];
  return createElement(token.tag, { key, start, 'data-align': align, 'data-breaks': breaking }, ...children);
}

/** An item of a list; one of a task list has a box, checked or not. */
function ListItem({ checked, children }: { readonly checked: unknown; readonly children: ReactNode }) {
  if (typeof checked !== 'boolean') return <li>{children}</li>;
  return (
    <li className="answer-task">
      <input type="checkbox" checked={checked} disabled aria-label={checked ? 'Сделано' : 'Не сделано'} />
      {children}
    </li>
  );
}
