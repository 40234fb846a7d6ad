/*
 * Feeds short scripts to `flawInPage` with Vite's own parser and compares the flaw it names, null
 * meaning none.
 */
import { parseAst } from 'vite';
import { expect, test } from 'vitest';
import { flawInPage } from './viewer.ts';

test.each([
  ['a("<!--", `</SCRIPT>`, /<!--/)', null],
  ['a("\r")', 'a carriage return'],
  ['a("\0")', 'a null character'],
  ['a(b<!--c)', '"<!--" or "</script" outside a string'],
])('a script that a page can’t carry is told apart: %j', (code, flaw) => {
  expect(flawInPage(code, parseAst)).toBe(flaw);
});
