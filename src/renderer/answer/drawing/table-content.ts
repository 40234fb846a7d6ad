/** The texts of a drawn table, its header first. */
export function readTable(table: HTMLTableElement): readonly (readonly string[])[] {
  return Array.from(table.rows, (row) => Array.from(row.cells, (cell) => cell.textContent.replace(/\s+/g, ' ').trim()));
}

/** As spreadsheets take it. */
export const tableText = (rows: readonly (readonly string[])[]) => rows.map((row) => row.join('\t')).join('\n');

export function tableHtml(headers: readonly string[], rows: readonly (readonly string[])[]): string {
  const head = rowHtml('th', headers);
  const body = rows.map((row) => rowHtml('td', row)).join('');
  return `<table><thead>${head}</thead><tbody>${body}</tbody></table>`;
}

function rowHtml(tag: 'th' | 'td', cells: readonly string[]): string {
  return `<tr>${cells.map((cell) => `<${tag}>${escapeHtml(cell)}</${tag}>`).join('')}</tr>`;
}

const escapeHtml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
