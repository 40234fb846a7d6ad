/*
 * Runs the driver against real copies of one sample presentation, through the same calls that its
 * callers use. A test opens its own copy, sends requests by way of `ask` or `edit`, and then
 * checks what a fresh read, the saved zip or a drawn picture shows. Only the test of line levels
 * works on bare markup, without a file. The tests lean on the sample's slide ids and texts, so a
 * change to the sample can break many of them at once.
 */
import { chmodSync, copyFileSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import JSZip from 'jszip';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { PresentationOperation } from '../../../src/contract/presentation-driver.ts';
import { closeDrawingBrowser } from '../files/drawing-browser.ts';
import { xml } from '../files/xml-tree.ts';
import { powerpoint } from './powerpoint.ts';
import { replaceText } from './text-body.ts';

const SAMPLE = resolve(import.meta.dirname, '../samples/Экскурсии.pptx');
/**
 * The sample holds the first four. A new slide gets the highest id in the list plus one, so the
 * first slide that a test adds is 260.
 */
const [TITLE_SLIDE, LIST_SLIDE, TABLE_SLIDE, STEPS_SLIDE, NEW_SLIDE] = [256, 257, 258, 259, 260];

// The browser that draws slides is shared by the tests here, so it is closed once after the last
// of them and not by any single test.
afterAll(closeDrawingBrowser);

interface ReadShape {
  readonly shapeId: number;
  readonly kind: string;
  readonly text?: string;
  /**
   * Lets tests look at fields that only some kinds of shape have, such as `rows`, `joins` or
   * `chart`, without a type for each kind.
   */
  readonly [more: string]: unknown;
}
interface ReadSlide {
  readonly slideId: number;
  readonly layout: string;
  readonly shapes: readonly ReadShape[];
  readonly notes: string;
}

/**
 * Has to be called inside a running test, because `onTestFinished` ties the folder's removal to
 * that test. The copy keeps the sample itself unchanged, however much a test writes.
 */
async function openSample() {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-pptx-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const path = join(folder, 'Экскурсии.pptx');
  copyFileSync(SAMPLE, path);
  const document = await powerpoint.open(path);
  const ask = async (method: string, params: object = {}) =>
    // biome-ignore lint/suspicious/noExplicitAny: each test knows what it asks for.
    (await document.answer(`presentation.${method}`, { key: 'a', maxChars: 60_000, ...params })) as any;
  // This goes through the driver's `read`, which also tells the driver that the slides have been
  // read. After another program's save, the next edit is refused until this has run.
  const slides = async (): Promise<readonly ReadSlide[]> => (await ask('read')).slides;
  const slide = async (slideId: number) => (await slides()).find((one) => one.slideId === slideId)!;
  const shape = async (slideId: number, shapeId: number) =>
    (await slide(slideId)).shapes.find((one) => one.shapeId === shapeId)!;
  /** By its kind, or by what it says. */
  const idOf = async (slideId: number, what: string) =>
    (await slide(slideId)).shapes.find(({ kind, text }) => kind === what || text?.includes(what))!.shapeId;
  // The label comes back in the answer to an undo, as in `Undone: правка.` further down.
  const edit = (...operations: PresentationOperation[]) => ask('edit', { undoLabel: 'правка', operations });
  return { folder, path, document, ask, slides, slide, shape, idOf, edit };
}

/**
 * Gives the unpacked text of the parts by name. Comparing zip bytes would not do, since packing
 * alone can change them while the parts stay the same.
 */
const entries = async (path: string) => {
  const { files } = await JSZip.loadAsync(readFileSync(path));
  return Object.fromEntries(
    await Promise.all(Object.values(files).map(async (file) => [file.name, await file.async('string')] as const)),
  );
};

// Six operations go in one batch, and the later ones name slide 260 before the caller has been
// told of it. That works because they run in order on one copy and the new id can be foreseen.
test('a slide is made from its layout with text, table, chart and notes, and its picture shows them', async () => {
  const { path, ask, slide, edit } = await openSample();
  const before = await entries(path);
  const box = { slideId: NEW_SLIDE, left: 40, top: 130, width: 400, height: 300 };
  const { status, applied } = await edit(
    { op: 'add_slide', layout: 'Title, Content', position: 2 },
    { op: 'set_text', slideId: NEW_SLIDE, shapeId: 2, text: 'Выручка & планы' },
    { op: 'delete_shape', slideId: NEW_SLIDE, shapeId: 3 },
    { op: 'add_table', ...box, rows: [['Город', 'Сумма'], ['Казань']] },
    {
      op: 'add_chart',
      ...box,
      left: 480,
      chartType: 'column',
      categories: ['Казань', 'Псков'],
      series: [{ name: 'Выручка', values: [1.5, 2] }],
      title: 'Млн ₽',
    },
    { op: 'set_notes', slideId: NEW_SLIDE, text: 'Сказать спасибо.\nСпросить о планах.' },
  );
  // The receipt has to carry the new slide's id, as that is how a caller learns what to name in
  // its next batch.
  expect({ status, first: applied[0] }).toMatchObject({ status: 'applied', first: { slideId: NEW_SLIDE } });
  const made = await slide(NEW_SLIDE);
  // Shape 3 was deleted, so the title, the table and the chart are left, in the order in which
  // they were added. The second row was given one cell for two columns and comes back filled up
  // with an empty one.
  expect(made).toMatchObject({
    position: 2,
    layout: 'Title, Content',
    notes: 'Сказать спасибо.\nСпросить о планах.',
    shapes: [
      { place: 'title', text: 'Выручка & планы' },
      {
        kind: 'table',
        rows: [
          ['Город', 'Сумма'],
          ['Казань', ''],
        ],
      },
      { kind: 'chart', chart: { title: 'Млн ₽', series: [{ name: 'Выручка', values: [1.5, 2] }] } },
    ],
  });

  // Goes by the names from before, so new parts are not counted, while a part that had vanished
  // would be. Only the list of content types, the main part and its relations may differ: the
  // other slides must stay as they were, to the letter.
  const after = await entries(path);
  const changed = Object.keys(before).filter((name) => after[name] !== before[name]);
  expect(changed.sort()).toEqual(['[Content_Types].xml', 'ppt/_rels/presentation.xml.rels', 'ppt/presentation.xml']);
  // The chart's own workbook holds the same numbers.
  const zip = await JSZip.loadAsync(readFileSync(path));
  // A chart carries a whole .xlsx inside the .pptx, so this opens a zip within a zip.
  const [workbook] = zip.filter((name) => name.endsWith('.xlsx'));
  const sheet = await (await JSZip.loadAsync(await workbook!.async('nodebuffer')))
    .file('xl/worksheets/sheet1.xml')!
    .async('string');
  expect(sheet).toContain('<v>1.5</v>');

  // `maxSide` bounds the longer side: 640 wide gives 360 high on a slide of 16 to 9.
  const picture = await ask('slide_image', { slideId: NEW_SLIDE, maxSide: 640 });
  expect(picture).toMatchObject({ mimeType: 'image/png', width: 640, height: 360 });
  const bytes = Buffer.from(picture.data, 'base64');
  // A PNG states its width at byte 16 and its height at byte 20, both big-endian, so the picture
  // itself is checked and not just the answer's fields.
  expect([bytes.readUInt32BE(16), bytes.readUInt32BE(20)]).toEqual([640, 360]);
  const empty = await ask('slide_image', { slideId: STEPS_SLIDE, maxSide: 640 });
  // A rough sign that the contents were drawn: a picture with more on it packs into more bytes. A
  // blank drawing of the right size would pass the checks above but not this one.
  expect(picture.data.length).toBeGreaterThan(empty.data.length);
}, 60_000);

// The move gives 259, 256, 257, 258, and the deletion leaves 259, 257, 258. The third operation
// then names the deleted 256 and fails at index 2. The fourth is not tried, which is why slide 257
// is still there at the end.
test('an operation that fails leaves those before it, without half of its own work', async () => {
  const { slides, edit } = await openSample();
  const order = (await slides()).map(({ slideId }) => slideId);
  const receipt = await edit(
    { op: 'move_slide', slideId: STEPS_SLIDE, position: 1 },
    { op: 'delete_slide', slideId: TITLE_SLIDE },
    { op: 'set_text', slideId: TITLE_SLIDE, shapeId: 2, text: 'Поздно' },
    { op: 'delete_slide', slideId: LIST_SLIDE },
  );
  expect(order).toEqual([TITLE_SLIDE, LIST_SLIDE, TABLE_SLIDE, STEPS_SLIDE]);
  expect(receipt).toMatchObject({
    status: 'stopped',
    applied: [{ op: 'move_slide' }, { op: 'delete_slide' }],
    failed: { index: 2, op: 'set_text', code: 'not_found' },
  });
  expect((await slides()).map(({ slideId }) => slideId)).toEqual([STEPS_SLIDE, LIST_SLIDE, TABLE_SLIDE]);
});

test('a corrected passage keeps the look of all that stands around it', async () => {
  const { path, shape, idOf, edit } = await openSample();
  const list = await idOf(LIST_SLIDE, 'Группы');
  // The inner part of the pattern refuses to pass another `<a:rPr`, so the match starts at the
  // properties of the very run that holds the words and not at an earlier bold one.
  const look = async () =>
    (await entries(path))['ppt/slides/slide2.xml']!.match(/<a:rPr b="1"(?:(?!<a:rPr).)*18 человек<\/a:t>/)?.[0];
  const bold = await look();
  const replace = (expected: string, replacement: string) =>
    edit({ op: 'replace_text', slideId: LIST_SLIDE, shapeId: list, expected, replacement });
  expect(bold).toContain('18 человек');
  // The passage stands in the same line as the bold words but outside them, so their markup has to
  // come out identical.
  expect(await replace('вместо 25', 'вместо двадцати пяти')).toMatchObject({ status: 'applied' });
  expect(await look()).toBe(bold);
  // This passage starts in plain text and ends in the bold run, so it has to be found across the
  // border between runs.
  expect(await replace('меньше: 18 человек', 'меньше')).toMatchObject({ status: 'applied' });
  // A line break in a passage stands for the end of a paragraph. Two lines become three here, so a
  // paragraph has to be added between those that exist.
  expect(await replace('маршрута\nГруппы', 'маршрута.\nНовое.\nГруппы')).toMatchObject({ status: 'applied' });
  expect((await shape(LIST_SLIDE, list)).text).toBe(
    'Три новых маршрута.\nНовое.\nГруппы стали меньше вместо двадцати пяти\nОтзывов с оценкой «отлично» — 9 из 10',
  );
  // Three ways not to fit: words that aren't there, a line break where the text has a space, and a
  // letter that occurs many times, so that the place is unclear. The second is put in for `новы`
  // on the next line.
  for (const unfit of ['Четыре', 'новы', 'о']) {
    const expected = unfit === 'новы' ? 'Группы\nстали' : unfit;
    expect(await replace(expected, '')).toMatchObject({ status: 'stopped', failed: { code: 'text_mismatch' } });
  }
});

test('a passage over the end of a line leaves the next line at its level', () => {
  const line = (level: number, text: string) => `<a:p><a:pPr lvl="${level}"/><a:r><a:t>${text}</a:t></a:r></a:p>`;
  const body = xml(`<p:txBody>${line(0, 'Один')}${line(1, 'Два')}${line(2, 'Три')}</p:txBody>`);
  // The passage runs from the last letter of the first line to the first letter of the third. With
  // as many lines in the new text as in the old, the lines are matched one to one, and the third
  // must keep level 2 although only its first letter is touched.
  replaceText(body, 'н\nДва\nТ', 'н.\nДва.\nТ');
  expect(Array.from(body.descendants('a:p'), (one) => [one.child('a:pPr')?.get('lvl'), one.text])).toEqual([
    ['0', 'Один.'],
    ['1', 'Два.'],
    ['2', 'Три'],
  ]);
});

test('shapes are added, joined, moved with their lines and deleted', async () => {
  const { slide, shape, edit, ask } = await openSample();
  const on = { slideId: STEPS_SLIDE };
  const picture = async () => (await ask('slide_image', { ...on, maxSide: 640 })).data;
  const size = { width: 120, height: 60 };
  const { applied } = await edit(
    { op: 'add_shape', ...on, ...size, kind: 'diamond', left: 100, top: 400, text: 'Всё готово?', fill: 'accent2' },
    { op: 'add_text_box', ...on, ...size, left: 400, top: 400, text: 'Да', bold: true, size: 20, color: 'accent1' },
  );
  // Ids come from the receipt in the order of the operations: first the diamond, then the text
  // box.
  const [question, answer] = applied.map((made: ReadShape) => made.shapeId);
  const apart = await picture();
  const { applied: joined } = await edit({
    op: 'add_connector',
    ...on,
    fromShapeId: question,
    toShapeId: answer,
    arrow: true,
  });
  const line = joined[0].shapeId;
  // The line runs from the diamond's right side, 100 + 120 = 220, to the box's left side at 400,
  // hence a width of 180. Both middles are at 400 + 30 = 430, hence a height of 0.
  expect(await shape(STEPS_SLIDE, line)).toMatchObject({
    joins: [question, answer],
    left: 220,
    top: 430,
    width: 180,
    height: 0,
  });
  expect(await picture()).not.toBe(apart);
  await edit({ op: 'place_shape', ...on, shapeId: answer, top: 460 });
  // The box's middle is now at 460 + 30 = 490, so the line falls by 60 from 430. Only the box was
  // moved: its connector has to follow without being asked.
  expect(await shape(STEPS_SLIDE, line)).toMatchObject({ left: 220, top: 430, width: 180, height: 60 });
  await edit({ op: 'delete_shape', ...on, shapeId: question });
  const left = (await slide(STEPS_SLIDE)).shapes.map(({ shapeId }) => shapeId);
  // Deleting a shape leaves the line that was joined to it.
  expect(left).toContain(line);
  expect(left).not.toContain(question);
  expect(await edit({ op: 'add_connector', ...on, fromShapeId: question, toShapeId: answer })).toMatchObject({
    failed: { code: 'not_found' },
  });
});

test('table cells and pictures are written where they belong, and what does not fit says so', async () => {
  const { folder, path, slide, shape, idOf, edit } = await openSample();
  const [title, table] = [await idOf(TABLE_SLIDE, 'Казань приняла'), await idOf(TABLE_SLIDE, 'table')];
  const cell = {
    op: 'set_table_cell',
    slideId: TABLE_SLIDE,
    shapeId: table,
    row: 2,
    column: 3,
    text: '1 200',
  } as const;
  expect(await edit(cell)).toMatchObject({ status: 'applied' });
  // The text lands in the last of three cells, so columns count from 1 here, as slide positions
  // do.
  expect((await shape(TABLE_SLIDE, table)).rows).toContainEqual(['Казань', '42', '1 200']);
  const chart = {
    op: 'add_chart',
    slideId: TABLE_SLIDE,
    left: 0,
    top: 0,
    width: 9,
    height: 9,
    chartType: 'pie',
  } as const;
  // In turn: a row past the end, a shape that is no table, an unknown layout, one value for two
  // categories, and the presentation itself given as a picture. The code matters as much as the
  // refusal, since it tells the caller what to correct.
  const unfit: [PresentationOperation, string][] = [
    [{ ...cell, row: 9 }, 'not_found'],
    [{ ...cell, shapeId: title }, 'invalid_operation'],
    [{ op: 'add_slide', layout: 'Нет такого' }, 'not_found'],
    [{ ...chart, categories: ['а', 'б'], series: [{ name: 'Ряд', values: [1] }] }, 'chart_failed'],
    [{ op: 'add_picture', slideId: TABLE_SLIDE, path, left: 0, top: 0 }, 'invalid_operation'],
  ];
  for (const [operation, code] of unfit) expect(await edit(operation)).toMatchObject({ failed: { code }, applied: [] });

  const picture = join(folder, 'точка.png');
  const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAQAAAACCAIAAADwyuo0AAAAEElEQVR4nGP4z8AARwzIHAA57gP9wyYoNQAAAABJRU5ErkJggg==';
  writeFileSync(picture, Buffer.from(pixel, 'base64'));
  await edit({ op: 'add_picture', slideId: TABLE_SLIDE, path: picture, left: 10, top: 20, width: 100, alt: 'Точка' });
  // Only the width was given, so the height of 50 has to follow from the picture's own
  // proportions. A new shape comes last, on top of the others.
  expect((await slide(TABLE_SLIDE)).shapes.at(-1)).toMatchObject({
    kind: 'picture',
    alt: 'Точка',
    width: 100,
    height: 50,
  });
});

test('nothing is written over what another program has saved, nor where nothing may be written', async () => {
  const { folder, path, shape, idOf, edit, document } = await openSample();
  const subtitle = await idOf(TITLE_SLIDE, 'Итоги');
  // A second opening of the same path stands in for another program: the two share nothing but the
  // file on disk.
  const other = await powerpoint.open(path);
  await other.person.change?.run('Итоги третьего квартала => Итоги года');
  expect((await shape(TITLE_SLIDE, subtitle)).text).toBe('Итоги года');

  const link = join(folder, 'ссылка.pptx');
  symlinkSync(path, link);
  chmodSync(path, 0o640);
  const linked = await powerpoint.open(link);
  await linked.person.change?.run('Итоги года => Итоги');
  // The save went through the link. Had it put a new file in the link's place, the two paths would
  // now hold different contents.
  expect(readFileSync(link).equals(readFileSync(path))).toBe(true);

  const winter = { op: 'set_text', slideId: TITLE_SLIDE, shapeId: subtitle, text: 'Зима' } as const;
  // Its ids may be others now: the slides have to be read first.
  expect(await edit(winter)).toMatchObject({ status: 'stopped', applied: [], failed: { code: 'editor_failed' } });
  // Shows that the refused edit changed nothing, and is also the read that lets the same edit
  // through on the next line.
  expect((await shape(TITLE_SLIDE, subtitle)).text).toBe('Итоги');
  expect(await edit(winter)).toMatchObject({ status: 'applied' });
  // The undo takes back the one edit that was applied, not the other program's change, so the text
  // returns to `Итоги`.
  expect(await document.person.undo?.run('')).toBe('Undone: правка.');
  expect((await shape(TITLE_SLIDE, subtitle)).text).toBe('Итоги');
  rmSync(path);
  // With the file gone the edit still runs on its copy, but the write fails and the receipt
  // reports nothing as applied. The read that follows is answered from memory.
  expect(await edit(winter)).toMatchObject({ status: 'stopped', applied: [], failed: { code: 'editor_failed' } });
  expect((await shape(TITLE_SLIDE, subtitle)).text).toBe('Итоги');
});

// The messages are compared as parts of the error's text, so the last may go on after these words.
// The cut file has lost its end, where a zip keeps its list of entries.
test.each([
  ['empty', Buffer.alloc(0), 'The file is empty.'],
  ['cut off', readFileSync(SAMPLE).subarray(0, 9000), 'The file is damaged.'],
  ['protected', Buffer.from('d0cf11e0a1b11ae1000000', 'hex'), 'The file is protected with a password'],
])('a file that is %s is not opened', async (_, contents, message) => {
  const { path } = await openSample();
  // Written only after the sample was opened, so it is the second opening that has to fail.
  writeFileSync(path, contents);
  await expect(powerpoint.open(path)).rejects.toThrow(message);
});
