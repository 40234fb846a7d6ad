/*
 * Checks what blocksOf makes of whole files: Word documents, workbooks, presentations, web pages,
 * Markdown and PDFs, and at the end files that it refuses or can't read. The inputs are samples
 * from disk or small files put together in memory from just the markup that a test needs. They
 * pass through shown, which flattens blocks to short strings, so that an expected document can be
 * read from top to bottom. One test compares the blocks themselves, because shown leaves out the
 * plain text that is kept beside the Markdown.
 */
import { readFileSync } from 'node:fs';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { afterAll, expect, test } from 'vitest';
import { closeDrawingBrowser, drawPage } from '../../drivers/files/drawing-browser.ts';
import { blocksOf } from './read-document.ts';
import { docxOf, wordParagraph } from './test-docx.ts';

/** What the agent gets to see, a line for each block. */
async function shown(name: string, content: string | Uint8Array): Promise<unknown> {
  const blocks = await blocksOf(name, typeof content === 'string' ? strToU8(content) : content);
  // A refusal or null is handed on as it is, so that a test can compare the reason itself.
  if (!Array.isArray(blocks)) return blocks;
  return blocks.map((block) => {
    // A table becomes an object whose one key is its caption, or '' without one. Cells are joined
    // by |, so a | at the end of a row stands for an empty last cell.
    if (block.kind === 'table') return { [block.caption ?? '']: block.rows.map((row: string[]) => row.join('|')) };
    return block.kind === 'heading' ? `${'#'.repeat(block.level)} ${block.text}` : block.markdown;
  });
}

/**
 * Own is a heading only through basedOn, so a paragraph in this style shows whether the level is
 * inherited.
 */
const styles = `
  <w:style w:type="paragraph" w:styleId="1"><w:name w:val="heading 1"/></w:style>
  <w:style w:type="paragraph" w:styleId="Own"><w:name w:val="Свой"/><w:basedOn w:val="1"/></w:style>`;
/**
 * Lists 1 and 2 share one abstract numbering, so list 2 goes on counting: its first item is 2.
 * List 3 overrides the start and begins at 1 again, which the last line of the test relies on.
 */
const numbering = `
  <w:abstractNum w:abstractNumId="0">
    <w:lvl w:ilvl="0"><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl>
    <w:lvl w:ilvl="1"><w:numFmt w:val="decimal"/><w:lvlText w:val="%1.%2."/></w:lvl>
  </w:abstractNum>
  <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>
  <w:num w:numId="2"><w:abstractNumId w:val="0"/></w:num>
  <w:num w:numId="3"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>`;
/**
 * Levels count from 0, so item(1) makes a clause such as 1.1.
 */
const item = (level: number, list = 1) => `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`;
/**
 * Without xml:space the blanks at the edges of «аты » and « дней» could be lost, and the words
 * would run together.
 */
const run = (words: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${words}</w:t></w:r>`;
const cell = (words: string, properties = '') => `<w:tc><w:tcPr>${properties}</w:tcPr>${wordParagraph(words)}</w:tc>`;

test('a Word document keeps its headings, the numbers of its clauses, its tables and notes', async () => {
  // The third paragraph splits a word over runs of different looks: two bold runs in a row must
  // share one pair of marks, and the blank between the tags of two runs is no text. After it,
  // deleted words must vanish and inserted ones stay. In the table one cell spans two rows, one
  // spans two columns, and one is wrapped in a content control.
  const body = [
    wordParagraph('Предмет', `<w:pStyle w:val="Own"/>${item(0)}`),
    wordParagraph('Услуги', item(1)),
    `<w:p><w:pPr>${item(1)}</w:pPr>${run('Срок опл', '')}${run('аты ', '<w:b/>')}${run('10', '<w:b/>')} ${run(' дней')}<w:r><w:footnoteReference w:id="2"/></w:r></w:p>`,
    `<w:p><w:del>${run('Нет')}</w:del><w:ins>${run('Да')}</w:ins></w:p>`,
    wordParagraph('Цена', `<w:pStyle w:val="1"/>${item(0, 2)}`),
    wordParagraph('Таблица 1. Цены'),
    `<w:tbl>
      <w:tr>${cell('Город', '<w:vMerge w:val="restart"/>')}${cell('Цена', '<w:gridSpan w:val="2"/>')}</w:tr>
      <w:tr>${cell('', '<w:vMerge/>')}${cell('май')}${cell('июнь')}</w:tr>
      <w:tr>${cell('Пермь')}<w:sdt><w:sdtContent>${cell('5')}</w:sdtContent></w:sdt>${cell('7')}</w:tr>
    </w:tbl>`,
    wordParagraph('Опись', item(0, 3)),
  ];
  // The id is that of the reference in the third paragraph, and the note is expected right behind
  // that paragraph.
  const footnotes = `<w:footnote w:id="2">${wordParagraph('Рабочих.')}</w:footnote>`;
  expect(await shown('Договор.docx', docxOf(body.join(''), { styles, numbering, footnotes }))).toEqual([
    '# 1. Предмет',
    '  1.1. Услуги',
    '  1.2. Срок опл**аты 10** дней',
    'Рабочих.',
    'Да',
    '# 2. Цена',
    { 'Таблица 1. Цены': ['Город|Цена|', '|май|июнь', 'Пермь|5|7'] },
    '1. Опись',
  ]);
});

test('all text boxes of a drawing are read, once', async () => {
  const boxes = ['Директор', 'Бухгалтер']
    .map((words) => `<w:txbxContent>${wordParagraph(words)}</w:txbxContent>`)
    .join('');
  // Word can store a drawing twice, in mc:Choice for newer programs and in mc:Fallback for older
  // ones. Both hold the same two boxes here, so reading both would give four lines instead of two.
  const drawing = `<mc:Choice><w:drawing>${boxes}</w:drawing></mc:Choice><mc:Fallback><w:pict>${boxes}</w:pict></mc:Fallback>`;
  const document = docxOf(`<w:p><w:r><mc:AlternateContent>${drawing}</mc:AlternateContent></w:r></w:p>`);
  expect(await shown('Отделы.docx', document)).toEqual(['Директор', 'Бухгалтер']);
});

test('words are searched without the marks that they are shown with', async () => {
  const document = docxOf(`<w:p>${run('опл')}${run('аты', '<w:b/>')}</w:p>`);
  // The word is split where bold begins. The text has it whole, so a search finds it, while the
  // Markdown has ** in its middle.
  expect(await blocksOf('Счёт.docx', document)).toEqual([{ kind: 'text', text: 'оплаты', markdown: 'опл**аты**' }]);
});

/**
 * The path is resolved from this module, so the tests don't depend on the directory they are
 * started in.
 */
const sample = (name: string) => readFileSync(new URL(`../../drivers/samples/${name}`, import.meta.url));

test('a workbook is read sheet by sheet, with numbers and days as tables hold them', async () => {
  // The sheet's name is expected twice, as a heading and as the caption of its table. Empty cells
  // of the last row keep their places, an error keeps its own text, and the average has fifteen
  // digits, as many as plainNumber leaves.
  expect(await shown('Продажи.xlsx', sample('Продажи.xlsx'))).toEqual([
    '# Продажи',
    {
      Продажи: [
        'Товар|Дата|Штук|Цена|Сумма|С НДС',
        'Чайник|2027-01-12|14|3490.5|48867|58640.4',
        'Лампа|2027-01-13|32|1250|40000|48000',
        'Стол|2027-01-13|5|18900|94500|113400',
        'Полка|2027-01-14|21|2780|58380|70056',
        'Кресло|2027-01-15|7|12400|86800|104160',
        'Итого||79||328547|394256.4',
      ],
    },
    '# Ставки',
    { Ставки: ['НДС|0.2', 'Средняя цена|4158.82278481013', 'Доля возвратов|#DIV/0!'] },
  ]);
});

test('formulas are calculated where a program has stored them without results', async () => {
  const entries = Object.entries(unzipSync(sample('Продажи.xlsx'))).map(([name, bytes]) => {
    const withoutResults = strFromU8(bytes).replace(/ t="\w+"(><f[^>]*>[^<]*<\/f>)<v>[^<]*<\/v>/g, '$1<v/>');
    // Only the sheets are written anew; the other parts keep their own bytes, because one that
    // isn't UTF-8 text wouldn't survive the way to a string and back.
    return [name, name.startsWith('xl/worksheets/') ? strToU8(withoutResults) : bytes];
  });
  const stored = zipSync(Object.fromEntries(entries));
  // The untouched sample is the measure: calculated results must read just like the stored ones.
  expect(await shown('Продажи.xlsx', stored)).toEqual(await shown('Продажи.xlsx', sample('Продажи.xlsx')));
});

test('a workbook of another program: a title above its table, names in two rows, groups in merged cells, gaps, texts in their cells, days counted from 1904', async () => {
  const relations = (type: string, target: string) =>
    strToU8(`<Relationships><Relationship Id="r1" Type="/${type}" Target="${target}"/></Relationships>`);
  // Another namespace is declared before the main one, so taking the first prefix found would give
  // x14 instead of x.
  const later = 'xmlns:x14="http://schemas.microsoft.com/office/spreadsheetml/2009/9/main"';
  const main = `${later} xmlns:x="http://schemas.openxmlformats.org/spreadsheetml/2006/main"`;
  const text = (place: string, words: string) =>
    `<x:c r="${place}" t="inlineStr"><x:is><x:t>${words}</x:t></x:is></x:c>`;
  // Row 1 is the title, rows 3 and 4 are the names. The cells of the sixth entry don't say where
  // they stand: the empty one counts as column A, so the 7 belongs to B. The small number before
  // it has to lose both its exponent and the noise in its last digit.
  const rows = [
    text('B1', 'Отчёт &amp; план'),
    `${text('B3', 'Сдан')}${text('E3', 'Готов')}`,
    `${text('E4', 'в мае')}${text('F4', 'в июне')}`,
    '<x:c r="B5" s="1"><x:v>0.5</x:v></x:c><x:c r="E5" t="b"><x:v>1</x:v></x:c>',
    '<x:c r="B6"/><x:c r="F6"><x:v>1.0000000000000002E-7</x:v></x:c>',
    '<x:c/><x:c><x:v>7</x:v></x:c>',
    `${text('B8', 'Юг')}<x:c r="E8"><x:v>5</x:v></x:c>`,
    '<x:c r="E9"><x:v>6</x:v></x:c>',
  ];
  // E3:F3 spans two columns that have names of their own in row 4, while B3:B4 reaches down to
  // that row, so both rows are header and give «Готов в мае» and «Готов в июне». B8:B9 lies among
  // the records, so «Юг» is repeated in row 9.
  const merged =
    '<x:mergeCells><x:mergeCell ref="B3:B4"/><x:mergeCell ref="E3:F3"/><x:mergeCell ref="B8:B9"/></x:mergeCells>';
  // Look 1 is a day with its time. B5 has this look and the value 0.5, half a day after the start
  // of the count, which date1904 moves: 1904-01-01 12:00:00.
  const looks = '<x:xf numFmtId="0"/><x:xf numFmtId="22"/>';
  const book = zipSync({
    '_rels/.rels': relations('officeDocument', 'xl/book.xml'),
    'xl/book.xml': strToU8(
      `<x:workbook ${main}><x:workbookPr date1904="1"/><x:sheets><x:sheet name="Май" r:id="r1"/></x:sheets></x:workbook>`,
    ),
    'xl/_rels/book.xml.rels': strToU8(
      '<Relationships><Relationship Id="r1" Type="/worksheet" Target="1.xml"/><Relationship Id="r2" Type="/styles" Target="2.xml"/></Relationships>',
    ),
    'xl/1.xml': strToU8(
      `<x:worksheet ${main}><x:sheetData>${rows.map((row) => `<x:row>${row}</x:row>`).join('')}</x:sheetData>${merged}</x:worksheet>`,
    ),
    'xl/2.xml': strToU8(`<x:styleSheet ${main}><x:cellXfs>${looks}</x:cellXfs></x:styleSheet>`),
  });
  expect(await shown('Отчёт.xlsx', book)).toEqual([
    '# Май',
    'Отчёт & план',
    { Май: ['Сдан|Готов в мае|Готов в июне', '1904-01-01 12:00:00|true|', '||0.0000001', '7||', 'Юг|5|', 'Юг|6|'] },
  ]);
});

test('the slides of a presentation are its sections, notes and tables included', async () => {
  const slides = (await shown('Экскурсии.pptx', sample('Экскурсии.pptx'))) as unknown[];
  // This asks only that these blocks are there; their order and whatever else the slides hold
  // aren't checked.
  expect(slides).toEqual(
    expect.arrayContaining([
      '# Слайд 2. Осенью ездили чаще, чем летом',
      'Три новых маршрута',
      'Заметки: Цифры взяты из журнала поездок.',
      { '': ['Город|Экскурсий|Гостей', 'Казань|42|1 180', 'Псков|31|760', 'Калининград|27|695'] },
    ]),
  );
});

/**
 * Rows and cells have no end tags, which HTML allows. One cell spans two columns and one two rows,
 * the list starts at 3, and neither the style nor the word in the script may show up in the
 * result.
 */
const PAGE = `
  <style>body { font: 12px sans-serif } td, th { padding: 2px 20px }</style>
  <h1>Цены</h1>
  <p>Действуют с мая.</p>
  <table>
    <tr><th>Город<th colspan="2">Цена
    <tr><td rowspan="2">Пермь<td>5<td><b>7</b>
    <tr><td>6<td>8
  </table>
  <ol start="3"><li>Оплата<ul><li>сразу</li></ul></li></ol>
  <script>document.write('Нет')</script>`;

test('a web page keeps what a reader sees, and Markdown is read like one', async () => {
  const rest = ['3. Оплата', '  - сразу'];
  expect(await shown('Цены.html', PAGE)).toEqual([
    '# Цены',
    'Действуют с мая.',
    { '': ['Город|Цена|', 'Пермь|5|7', '|6|8'] },
    ...rest,
  ]);
  const markdown = '# Цены\n\nС **мая**.\n\n| Город | Цена |\n|---|--:|\n| Пермь | 5 |\n\n3. Оплата\n   - сразу';
  expect(await shown('Цены.md', markdown)).toEqual([
    '# Цены',
    'С **мая**.',
    { '': ['Город|Цена', 'Пермь|5'] },
    ...rest,
  ]);
});

afterAll(closeDrawingBrowser);

test.each([true, false])('a PDF has its headings and tables, also over pages (named in it: %s)', async (tagged) => {
  // Ninety rows don't fit on one page, so the table has to be joined from the parts on several
  // pages.
  const rows = Array.from({ length: 90 }, (_, row) => [`Город ${row}`, `${row * 7}`, 'май']);
  const markup = [['Город, в котором продают', 'Цена', 'Месяц'], ...rows].map((row) => `<tr><td>${row.join('<td>')}`);
  const html = `
    <style>td { padding: 0 20px; max-width: 100px }</style>
    <h1>Цены</h1><p>Действуют с мая.<table>${markup.join('')}</table><p>Могут измениться.`;
  // Only the tagged run prints this header, 135 characters on each page. No tag names it, so
  // readPdf puts it behind the named blocks, and the test looks at the first four alone.
  const headerTemplate = `<i style="font-size: 9px">${'Черновик '.repeat(15)}</i>`;
  const pdf = await drawPage(html, (page) =>
    page.pdf({ tagged, displayHeaderFooter: tagged, headerTemplate, margin: { top: '120px', bottom: '60px' } }),
  );
  const [title, line, table, last] = (await shown('Цены.pdf', pdf)) as unknown[];
  expect([title, line, table, last]).toEqual([
    '# Цены',
    'Действуют с мая.',
    { '': ['Город, в котором продают|Цена|Месяц', ...rows.map((row) => row.join('|'))] },
    'Могут измениться.',
  ]);
});

/**
 * The name EncryptedPackage behind the first eight bytes makes this count as locked: those eight
 * alone, as in Старый.xlsx, give null.
 */
const LOCKED = Buffer.from(`d0cf11e0a1b11ae1${Buffer.from('EncryptedPackage', 'utf16le').toString('hex')}`, 'hex');
/**
 * 200 MiB once unpacked, more than the 32 MiB that readDocx allows and the 192 MiB of
 * readWorkbook, though the archive itself is small.
 */
const SWOLLEN = zipSync({ 'document.xml': new Uint8Array(200 * 1024 * 1024) }, { level: 1 });

// The CSV file has only some 80,000 characters, but 20,001 columns times 20,000 rows make about
// 400 million cells, far above MOST_CELLS. The nested page runs out of stack, which ofText turns
// into null. Names occur more than once, so the title has the index too.
test.each([
  ['Договор.docx', LOCKED, { refused: 'password_protected' }],
  ['Старый.xlsx', LOCKED.subarray(0, 8), null],
  ['Договор.docx', '<!doctype html><p>Ошибка 502', null],
  ['Договор.docx', SWOLLEN, { refused: 'too_large' }],
  ['Продажи.xlsx', SWOLLEN, { refused: 'too_large' }],
  ['Продажи.csv', `a${',b'.repeat(20_000)}\n${'1\n'.repeat(20_000)}`, { refused: 'too_large' }],
  ['Страница.html', '<div>'.repeat(50_000), null],
  ['Пусто.xlsx', '', { refused: 'empty_file' }],
  ['Видео.mp4', 'mp4', { refused: 'unsupported_type' }],
])('%s of %#: a file that cannot be read says why', async (name, content, reason) => {
  expect(await shown(name, content)).toEqual(reason);
});
