/*
 * Reads the text out of a PDF without a PDF library, by searching its raw bytes. Objects are
 * located first, then each font's table from codes to letters is unpacked, and finally the pages'
 * drawing commands are translated through the table of the font in force.
 */
import { inflateSync } from 'node:zlib';

/** What a PDF that Chromium has made says, in the order in which it was drawn. */
export function pdfText(pdf: Buffer): string {
  // Latin-1 makes one character of each byte, so a position in this string is also a position in
  // the buffer.
  const file = pdf.toString('latin1');
  const objects = new Map(
    [...file.matchAll(/(?:^|\n)(\d+) 0 obj\s/g)].map(({ 0: head, 1: id, index }) => [id, index + head.length]),
  );
  const contentOf = (id = ''): string => {
    const start = objects.get(id) ?? file.length;
    const stream = file.indexOf('stream\n', start);
    const length = /\/Length (\d+)/.exec(file.slice(start, stream))?.[1];
    return inflateSync(pdf.subarray(stream + 'stream\n'.length, stream + 'stream\n'.length + Number(length))).toString(
      'latin1',
    );
  };
  const fonts = new Map(
    [...file.matchAll(/\/F(\d+) (\d+) 0 R/g)].map(({ 1: name, 2: id = '' }) => {
      const letters = /\/ToUnicode (\d+) 0 R/.exec(file.slice(objects.get(id)))?.[1];
      return [name, lettersOf(contentOf(letters))];
    }),
  );
  let letters: ReadonlyMap<string, string> | undefined;
  let text = '';
  for (const [, page] of file.matchAll(/\/Contents (\d+) 0 R/g)) {
    for (const { 1: font, 2: codes } of contentOf(page).matchAll(
      /\/F(\d+) [\d.]+ Tf|<([\dA-F]+)>(?= Tj|[^<>]*\] TJ)/g,
    )) {
      if (font) letters = fonts.get(font);
      // The first code's length is taken for the whole font: with four digits, `00240025` is read
      // as `0024` and `0025`. A code without a letter adds nothing.
      const length = [...(letters?.keys() ?? [''])][0]?.length || 1;
      for (let at = 0; codes && at < codes.length; at += length)
        text += letters?.get(codes.slice(at, at + length)) ?? '';
    }
    text += '\n';
  }
  return text;
}

/** By the codes that a font has for them. */
function lettersOf(table: string): ReadonlyMap<string, string> {
  const letters = new Map<string, string>();
  // The ranges before this word look like pairs of code and letter, and would be taken for such.
  const listed = table.slice(table.indexOf('endcodespacerange'));
  // Two values map one code. Three map a range: `<0024> <0026> <0041>` gives A, B and C for 0024
  // to 0026.
  for (const [, from = '', to = '', first = ''] of listed.matchAll(/<([\dA-F]+)> (?:<([\dA-F]+)> )?<([\dA-F]+)>\n/g)) {
    const start = Number.parseInt(from, 16);
    for (let code = start; code <= Number.parseInt(to || from, 16); code += 1) {
      const letter = String.fromCharCode(...(first.match(/.{4}/g) ?? []).map((unit) => Number.parseInt(unit, 16)));
      const last = letter.charCodeAt(letter.length - 1) + code - start;
      letters.set(
        code.toString(16).toUpperCase().padStart(from.length, '0'),
        letter.slice(0, -1) + String.fromCharCode(last),
      );
    }
  }
  return letters;
}
