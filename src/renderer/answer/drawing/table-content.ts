/** The texts of a drawn table, its header first. */
export function readTable(table: HTMLTableElement): readonly (readonly string[])[] {
  return Array.from(table.rows, (row) => Array.from(row.cells, (cell) => textOf(cell).replace(/\s+/g, ' ').trim()));
}

/** A formula as it was written, and no footnote signs: a raised digit would join the number before it. */
function textOf(node: Node): string {
  if (node instanceof Element && node.role === 'math') return node.ariaLabel ?? '';
  if (node instanceof HTMLElement && node.tagName === 'SUP') return '';
  return node instanceof Text ? node.data : Array.from(node.childNodes, textOf).join('');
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
