import type { CsvTable } from './read-csv.ts';

const ROWS_SHOWN = 10;

/** What a model is told of a table in place of its rows. */
export function tablePassport(title: string, { columns, rows }: CsvTable): string {
  const shown = rows.slice(0, ROWS_SHOWN);
  const lines = [columns, columns.map(() => '---'), ...shown].map((cells) => `| ${cells.map(inCell).join(' | ')} |`);
  return [
    '# Datasets',
    `## ${title}`,
    `Columns: ${columns.join(', ')}\nRows: ${rows.length}`,
    rows.length > ROWS_SHOWN && `The first ${ROWS_SHOWN} rows:`,
    lines.join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n');
}

const inCell = (text: string) => text.replaceAll('|', '\\|').replace(/\s+/g, ' ');
