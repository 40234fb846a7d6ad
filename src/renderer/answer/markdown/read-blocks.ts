import type { Token } from 'markdown-it';
import { continues } from './growing-text.ts';
import { parseBlocks } from './parse-markdown.ts';

const ROWS_TOGETHER = 50;

/** The tokens of some rows. */
export type TableRows = readonly Token[];

interface FinishedRows {
  /** The text up to the end of these rows. */
  readonly markdown: string;
  readonly rows: readonly TableRows[];
  /** The table's first two lines, without which its further rows would be text. */
  readonly head: string;
  readonly beforeTable: readonly Token[];
}

const NOTHING: FinishedRows = { markdown: '', rows: [], head: '', beforeTable: [] };

/** Reads blocks that may grow, without reading a long table's finished rows again: these stay the same records. */
export function createBlockReader(): (markdown: string) => readonly Token[] {
  let finished = NOTHING;

  return function read(markdown): readonly Token[] {
    if (!continues(markdown, finished.markdown)) finished = NOTHING;
    const { head, rows, beforeTable } = finished;
    const source = head + markdown.slice(finished.markdown.length);
    const { tokens, bodies } = withRowsApart(parseBlocks(source));
    const [body] = bodies;
    if (head && !body) {
      finished = NOTHING;
      return read(markdown);
    }
    if (head && body) body.meta = { rows: [...rows, ...rowsOf(body)] };

    const table = tokens.findLast(({ type, level }) => type === 'table_open' && level === 0);
    const growing = rowsOf(bodies.at(-1));
    const lastRows = growing.at(-1)?.[0]?.map?.[0];
    if (
      table?.map &&
      lastRows !== undefined &&
      tokens.at(-1)?.type === 'table_close' &&
      growing.length > rows.length + 1
    ) {
      const lines = source.split('\n');
      const [headLine] = table.map;
      finished = {
        markdown: markdown.slice(0, markdown.length - lines.slice(lastRows).join('\n').length),
        rows: growing.slice(0, -1),
        head: head || `${lines.slice(headLine, headLine + 2).join('\n')}\n`,
        beforeTable: head ? beforeTable : tokens.slice(0, tokens.indexOf(table)),
      };
    }
    return [...beforeTable, ...tokens];
  };
}

export const rowsOf = (body: Token | undefined) => (body?.meta?.rows ?? []) as readonly TableRows[];

/** Puts the rows of each table, some dozens together, into the token that opens its body. */
function withRowsApart(all: readonly Token[]): { tokens: readonly Token[]; bodies: readonly Token[] } {
  const tokens: Token[] = [];
  const bodies: Token[] = [];
  let rows: Token[][] | null = null;
  let count = 0;
  for (const token of all) {
    if (token.type === 'tbody_close') rows = null;
    if (token.type === 'tr_open' && rows && count++ % ROWS_TOGETHER === 0) rows.push([]);
    if (rows) rows.at(-1)?.push(token);
    else tokens.push(token);
    if (token.type !== 'tbody_open') continue;
    rows = [];
    count = 0;
    token.meta = { rows };
    bodies.push(token);
  }
  return { tokens, bodies };
}
