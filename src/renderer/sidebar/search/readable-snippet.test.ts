/*
 * Checks that excerpts of Markdown turn into plain readable text with the found words still
 * marked. Many cases begin or end in the middle of a link, table, picture or diagram, as an
 * excerpt is cut without regard to its markup.
 */
import { expect, test } from 'vitest';
import { readableSnippet } from './readable-snippet.ts';

/**
 * Longer than the run of 60 characters from which text is taken for the data of a picture.
 */
const LETTERS = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkM9QDwADhgGAWjR9awAAAABJRU5ErkJggg';

/** Found words stand in braces. */
test.each([
  ['считай {январь} закрытым', 'считай {январь} закрытым'],
  [`Вот:\n\n![График {продаж}](data:image/png;base64,${LETTERS}==)\n\nИтог`, 'Вот: График {продаж} · Итог'],
  [`…${LETTERS}/+${LETTERS}==)\n\nПосле **{января}** рост`, '… После {января} рост'],
  [`До {января} ![График](data:image/png;base64,${LETTERS}…`, 'До {января} График…'],
  ['| Месяц | Сумма |\n|:--|--:|\n| {Январь} | **10** |\n| Март |', 'Месяц · Сумма · {Январь} · 10 · Март'],
  ['…**10** | {Январь} |\n|---|---|\n| Ма…', '…10 · {Январь} · Ма…'],
  ['…ово** и *{январь}*, а **это ещё…', '…ово и {январь}, а это ещё…'],
  ['## Итоги {января}\n\n- раз\n* два\n\n> три', 'Итоги {января} · раз · два · три'],
  ['Смотри [{отчёт}](https://a.ru/b?c=1) и [план](https://a…', 'Смотри {отчёт} и план…'],
  ['…a.ru/b?c=1) и {отчёт} [по ссы…', '… и {отчёт} по ссы…'],
  [
    '…в скобках) 2*3*4 = {24}, snake_case, **.**.1985, a * b',
    '…в скобках) 2*3*4 = {24}, snake_case, **.**.1985, a * b',
  ],
  ['Код `{npm} test`[^1]<br>и\n```js\n{npm}\n```', 'Код {npm} test и · {npm}'],
  ['Путь {договора}:\n\n```mermaid\nflowchart LR\n  a[Да] --> b\n```\n\nИтог', 'Путь {договора}: Итог'],
  ['Путь {договора}:\n\n```mermaid\nflowchart LR\n  a[Да…', 'Путь {договора}:'],
  ['{Платёж}:\n\n$$\nA = S \\cdot r\n$$\n\nЗдесь $S = 600\\,000$, а $r$…', '{Платёж}: Здесь S = 600 000, а r…'],
  ['От $5 до $10 за {штуку}', 'От $5 до $10 за {штуку}'],
])('%s', (source, shown) => {
  // Braces stand for the control characters that really mark a match, since those can't be seen in
  // a table. They are put back after the call, so a case can't use a brace for anything else.
  const marked = source.replaceAll('{', '\u0002').replaceAll('}', '\u0003');
  expect(readableSnippet(marked).replaceAll('\u0002', '{').replaceAll('\u0003', '}')).toBe(shown);
});
