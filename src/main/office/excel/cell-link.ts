const PREFIX = '#excel-cell/';

/** The beginning of a link to a cell of the sheet: the cell's address follows. */
export function cellLinkPrefix(book: string, sheet: string): string {
  return `${PREFIX}${encode(book)}/${encode(sheet)}/`;
}

/** Brackets and the like would end a link in Markdown. */
function encode(name: string): string {
  const code = (sign: string) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`;
  return encodeURIComponent(name.toWellFormed()).replace(/[()'*!]/g, code);
}
