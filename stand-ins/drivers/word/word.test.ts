/*
 * Drives the Word driver end to end on real .docx files. Apart from one test that lays out pages
 * straight from the package, the tests copy a sample contract into a fresh folder, open it and
 * send the same read, edit and selection requests that the hub sends. Edits are addressed by the
 * start of a paragraph, which only a reading tells, and the driver refuses a changing batch unless
 * the contents last read are still those of the file. The outcome is then checked twice over: in
 * the layers that the driver reads back, and in the raw XML of the saved file.
 */
import { copyFile, mkdtemp, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import JSZip from 'jszip';
import { afterAll, expect, test } from 'vitest';
import {
  type EditOperation,
  type EditReceipt,
  editReceiptSchema,
  type ReadLayer,
  readCommentsReplySchema,
  readOutlineReplySchema,
  readOwnReplySchema,
  readRevisionsReplySchema,
  selectionReplySchema,
} from '../../../src/contract/word-driver.ts';
import { closeDrawingBrowser } from '../files/drawing-browser.ts';
import { xml } from '../files/xml-tree.ts';
import { pageLayout } from './page-layout.ts';
import { word } from './word.ts';
import { openWordPackage } from './word-package.ts';

/**
 * The constants below must equal whole paragraphs of this sample in the approved layer, because
 * `edit` looks paragraphs up by equality and not by a part of their text.
 */
const SAMPLE = join(import.meta.dirname, '../samples/Договор.docx');
const PAYMENT = 'Заказчик оплачивает услуги в течение 10 рабочих дней с даты подписания акта.';
const PENALTY = 'За просрочку оплаты Исполнитель вправе начислить пеню, если акт подписан.';
const LAST = 'Каждая сторона вправе расторгнуть договор досрочно.';

afterAll(closeDrawingBrowser);

/**
 * Inferring `One` makes the condition run over the union member by member, so that each operation
 * keeps its own fields. A plain `Omit` on the union would leave only the fields that all
 * operations share. The two omitted fields are filled in by `edit`.
 */
type Draft = EditOperation extends infer One
  ? One extends EditOperation
    ? Omit<One, 'index' | 'paragraph'>
    : never
  : never;

/** A copy of the sample, open in the driver. */
async function openSample() {
  // Edits are saved into the file itself, so a folder of its own keeps a test from seeing
  // another's changes. The PDF test also counts what lies in this folder.
  const path = join(await mkdtemp(join(tmpdir(), 'word-')), 'Договор.docx');
  await copyFile(SAMPLE, path);
  const document = await word.open(path);
  const ask = (method: string, params: object) => document.answer(method, { key: 'one', ...params });
  const read = (layer: ReadLayer, strategy = 'text', maxChars = 60_000) =>
    ask('document.read', { strategy, layer, maxChars });
  const paragraphs = async (layer: ReadLayer = 'approved') => readOwnReplySchema.parse(await read(layer)).paragraphs;
  return {
    path,
    document,
    read,
    paragraphs,
    texts: async (layer?: ReadLayer) => (await paragraphs(layer)).map(({ text }) => text),
    selection: async () => selectionReplySchema.parse(await ask('document.selection', {})),
    // A refused batch does not throw: it comes back as a receipt with the status `rolled_back`,
    // which the tests can compare like any other.
    send: async (operations: readonly object[]): Promise<EditReceipt> =>
      editReceiptSchema.parse(await ask('document.edit', { undoLabel: 'ИИ: проба', operations })),
    /** Sends operations for the paragraph that reads so, as the hub does after a reading. */
    async edit(text: string, layer: ReadLayer, ...drafts: readonly Draft[]): Promise<EditReceipt> {
      // This reading does two things: it finds the address, and it makes the present contents the
      // ones last read, without which the driver would answer `document_changed`. Text that exists
      // only as a pending change has to be looked up in the `own` layer. Where nothing matches,
      // the address is -1.
      const paragraph = (await paragraphs(layer)).find((one) => one.text === text)?.start ?? -1;
      return this.send(drafts.map((draft, index) => ({ index, paragraph, ...draft })));
    },
    async part(name: string): Promise<string> {
      // Unzips the file from the disk at each call, so it shows what was saved and not what the
      // driver holds in memory. A part that is not there reads as an empty string.
      return (await (await JSZip.loadAsync(await readFile(path))).file(name)?.async('string')) ?? '';
    },
  };
}

test('reads the four layers and the outline of a document that others have worked on', async () => {
  const sample = await openSample();
  const texts = await sample.texts();
  // Approved text is the text before pending changes: this paragraph lacks the words that another
  // author has inserted, and the next one still has those that he has struck out. Both changes
  // turn up below among the revisions.
  expect(texts).toContain('Исполнитель готовит для Заказчика отчёты по данным, которые тот передаёт каждого месяца:');
  expect(texts).toContain(PENALTY);
  const { headings } = readOutlineReplySchema.parse(await sample.read('approved', 'outline'));
  expect(headings.map(({ level, text }) => `${level} ${text}`)).toEqual([
    '1 Предмет договора',
    '1 Стоимость и оплата',
    '1 Прочие условия',
  ]);
  const { revisions } = readRevisionsReplySchema.parse(await sample.read('revisions'));
  expect(revisions).toMatchObject([
    { type: 'insert', author: 'Пётр Лаптев', text: 'не позднее пятого числа ' },
    { type: 'delete', author: 'Пётр Лаптев', text: ', если акт подписан' },
  ]);
  // A comment by somebody else has no id in the reply, while one that the driver has made carries
  // its id, as the test on comments shows.
  const { comments } = readCommentsReplySchema.parse(await sample.read('comments'));
  expect(comments).toMatchObject([
    { id: null, author: 'Мария Светлова', text: 'Какой размер?', scope: 'начислить пеню' },
  ]);
  // With room for 50 characters the reply stops early and says so through `complete`, instead of
  // failing.
  const short = readOwnReplySchema.parse(await sample.read('approved', 'text', 50));
  expect(short).toMatchObject({ complete: false });
  expect(short.paragraphs.length).toBeLessThan(4);
});

/**
 * `on` is the full approved text of the paragraph to change, and `reads` lists the neighbouring
 * paragraphs that the own layer must show afterwards, in their order. An inserted paragraph
 * therefore stands together with the one it was put beside.
 */
const CHANGES: readonly { name: string; on: string; draft: Draft; reads: readonly string[] }[] = [
  {
    name: 'a replacement over several runs and a bookmark',
    on: PAYMENT,
    draft: { op: 'replace_text', expected: '10 рабочих дней с', replacement: '15 рабочих дней с' },
    reads: [PAYMENT.replace('10', '15')],
  },
  {
    name: 'a deletion',
    on: PAYMENT,
    draft: { op: 'replace_text', expected: ' рабочих', replacement: '' },
    reads: [PAYMENT.replace(' рабочих', '')],
  },
  {
    name: 'text in an empty paragraph',
    on: '',
    draft: { op: 'replace_text', expected: '', replacement: 'Цены <без> НДС & скидок' },
    reads: ['Цены <без> НДС & скидок'],
  },
  {
    name: 'a paragraph before another',
    on: PAYMENT,
    draft: { op: 'insert_paragraph', expected: 'оплачивает', position: 'before', text: 'Услуги\tплатные.' },
    reads: ['Услуги\tплатные.', PAYMENT],
  },
  {
    name: 'a paragraph at the end of the document',
    on: LAST,
    draft: { op: 'insert_paragraph', expected: 'Каждая', position: 'after', text: 'Подписи', style: 'heading1' },
    reads: [LAST, 'Подписи'],
  },
  {
    name: 'a paragraph at the end of a cell',
    on: 'Услуга',
    draft: { op: 'insert_paragraph', expected: 'Услуга', position: 'after', text: '(без НДС)' },
    reads: ['Услуга', '(без НДС)'],
  },
  {
    name: 'a look for words',
    on: PAYMENT,
    draft: { op: 'format_text', expected: 'оплачивает услуги', bold: true, underline: true },
    reads: [PAYMENT],
  },
  {
    name: 'a look for a paragraph',
    on: PAYMENT,
    draft: { op: 'format_paragraph', expected: 'услуги', style: 'numberedList', leftIndent: 2, lineSpacing: 1.5 },
    reads: [PAYMENT],
  },
];

test.each(CHANGES)('$name waits for the person, and can be taken back', async ({ on, draft, reads }) => {
  const sample = await openSample();
  const before = await sample.texts();
  const untouched = await sample.part('word/document.xml');
  const receipt = await sample.edit(on, 'approved', draft);
  expect(receipt).toMatchObject({ status: 'applied', applied: 1 });
  expect(receipt.revisions.length).toBeGreaterThan(0);
  // The sample has pending revisions by another author too; the receipt must list just those that
  // this batch has made.
  expect(new Set(receipt.revisions.map(({ author }) => author))).toEqual(new Set(['ИИ-ассистент']));
  // Whoever refuses the change has the text as it was.
  expect(await sample.texts()).toEqual(before);
  const own = await sample.paragraphs('own');
  // The line breaks around both sides make whole paragraphs match, one right after the other.
  // Without them «Услуга» would also be found inside a longer paragraph.
  expect(`\n${own.map(({ text }) => text).join('\n')}\n`).toContain(`\n${reads.join('\n')}\n`);

  const changed = own.filter((paragraph) => paragraph.own).at(-1)?.text ?? '';
  // A deletion leaves no new words to quote, so the quote has to span the gap: with « рабочих»
  // gone, the own layer reads «10 дней» there. In the other cases the whole changed paragraph
  // serves as the quote.
  const quote = draft.op === 'replace_text' && draft.replacement === '' ? 'в течение 10 дней' : changed;
  expect(await sample.edit(changed, 'own', { op: 'revoke_own', expected: quote })).toMatchObject({ status: 'applied' });
  expect((await sample.paragraphs('own')).filter((paragraph) => paragraph.own)).toEqual([]);
  expect(await sample.texts('own')).toEqual(before);
  // Matches the four elements that record a tracked insertion, deletion, paragraph look or
  // character look, if they bear the assistant's name. Revisions by others do not match and may
  // stay.
  const marks = /<w:(ins|del|pPrChange|rPrChange) [^>]*ИИ-ассистент/;
  expect(await sample.part('word/document.xml')).not.toMatch(marks);
  // The same pattern finds nothing in the untouched sample, so any mark found above would have
  // come from the edit.
  expect(untouched).not.toMatch(marks);
});

test('no look of ours stays at the end of the document when two batches are refused', async () => {
  const sample = await openSample();
  // The empty `expected` only completes the shape; both calls below put their own quote over it.
  const heading = { op: 'insert_paragraph', expected: '', position: 'after', style: 'heading1' } as const;
  await sample.edit(LAST, 'approved', { ...heading, expected: 'Каждая', text: 'Подписи' });
  // The second heading goes after the first while that one is still pending, so it must be looked
  // up in the own layer. This is the case where the look of the first could be taken for the
  // original one.
  await sample.edit('Подписи', 'own', { ...heading, expected: 'Подписи', text: 'Приложения' });
  const looks = (await sample.part('word/document.xml')).match(/<w:pPrChange .*?<\/w:pPrChange>/g);
  expect(looks).toHaveLength(2);
  // Each `pPrChange` holds the look that returns on refusal. Both must name the style Normal; the
  // filter keeps those that do not, so that a failure shows them.
  expect(looks?.filter((look) => !look.includes('<w:pStyle w:val="Normal"/>'))).toEqual([]);
});

test('new text has the look of the text that it replaces', async () => {
  const sample = await openSample();
  await sample.edit(PAYMENT, 'approved', {
    op: 'replace_text',
    expected: '10 рабочих дней',
    replacement: '15 рабочих дней',
  });
  const insertion = /<w:ins [^>]*ИИ-ассистент.*?<\/w:ins>/.exec(await sample.part('word/document.xml'))?.[0];
  // Takes the formatting and the text of each inserted run and drops the full match that comes
  // first. An empty string for the formatting means that `w:rPr` is there but has nothing in it.
  const runs = Array.from(insertion?.matchAll(/<w:rPr>(.*?)<\/w:rPr><w:t [^>]*>(.*?)</g) ?? [], ([, ...run]) => run);
  // The new words are split where the look of the old ones changes: «15» is bold like «10», the
  // middle is plain, and «дней» is italic.
  expect(runs).toEqual([
    ['<w:b/>', '15'],
    ['', ' рабочих '],
    ['<w:i/>', 'дней'],
  ]);
});

test('new words have one look each, also where they end like the old ones', async () => {
  const sample = await openSample();
  const draft = { op: 'replace_text', expected: '10 рабочих дней', replacement: '10 рабочих недель' } as const;
  await sample.edit(PAYMENT, 'approved', draft);
  const marked = await sample.part('word/document.xml');
  // The angle brackets on both sides demand that the whole word stands in one italic run. A word
  // put together from kept and new letters would be split over several and fail here.
  expect(marked).toMatch(/<w:i\/><\/w:rPr><w:t [^>]*>недель</);
});

test('rewrites its own pending text without a trace of the first try', async () => {
  const sample = await openSample();
  const replace = { op: 'replace_text', expected: '10 рабочих дней', replacement: '15 рабочих дней' } as const;
  await sample.edit(PAYMENT, 'approved', replace);
  const rewrite = { op: 'rewrite_own', expected: '15 рабочих дней', replacement: '20 дней' } as const;
  // The text to rewrite exists only as a pending change, so both the paragraph and the quote come
  // from the own layer.
  expect(await sample.edit(PAYMENT.replace('10', '15'), 'own', rewrite)).toMatchObject({ status: 'applied' });
  expect(await sample.texts('own')).toContain(PAYMENT.replace('10 рабочих', '20'));
  expect(await sample.texts()).toContain(PAYMENT);
  // An earlier test shows that «15» gets a run of its own, so a leftover of the first try,
  // inserted or struck out, would show up as exactly this string.
  expect(await sample.part('word/document.xml')).not.toContain('>15<');
});

test('a comment leaves everything else in the file as it was', async () => {
  const sample = await openSample();
  const entries = async () => {
    const { files } = await JSZip.loadAsync(await readFile(sample.path));
    return Promise.all(Object.values(files).map(async (file) => [file.name, await file.async('base64')] as const));
  };
  const before = await entries();
  const text = await sample.part('word/document.xml');
  const draft = { op: 'add_comment', expected: 'начислить пеню', text: 'Размер пени не указан.' } as const;
  const receipt = await sample.edit(PENALTY, 'approved', draft);
  expect(receipt).toMatchObject({ status: 'applied', comments: [{ index: 0, id: '1' }] });
  const { comments } = readCommentsReplySchema.parse(await sample.read('comments'));
  expect(comments).toMatchObject([
    { author: 'Мария Светлова' },
    { id: '1', author: 'ИИ-ассистент', text: 'Размер пени не указан.', scope: 'начислить пеню' },
  ]);
  // Entries are compared by position, as name and contents together. A part that was added has no
  // counterpart in `before` and would count as changed too.
  const changed = (await entries()).filter((entry, index) => String(entry) !== String(before[index]));
  expect(changed.map(([name]) => name).sort()).toEqual(['word/comments.xml', 'word/document.xml']);
  // Takes out the three marks that a comment needs in the text: the start and the end of its
  // range, and the run that refers to it. What remains must equal the old XML character for
  // character, so the driver may not reformat anything on the way.
  const withoutMarks = (await sample.part('word/document.xml'))
    .replace(/<w:commentRange(Start|End) w:id="1"\/>/g, '')
    .replace('<w:r><w:commentReference w:id="1"/></w:r>', '');
  expect(withoutMarks).toBe(text);
});

/**
 * One case for each way in which a quote or its place can fail: no such words, no such paragraph,
 * a letter that occurs more than once, a quote that runs into another author's pending deletion,
 * text that is not the assistant's to revoke, and a paragraph that the driver does not edit.
 */
const REFUSALS: readonly { on: string; draft: Draft; code: string }[] = [
  {
    on: PAYMENT,
    draft: { op: 'replace_text', expected: '12 дней', replacement: 'x' },
    code: 'expected_text_not_found',
  },
  { on: 'нет такого', draft: { op: 'replace_text', expected: 'x', replacement: 'y' }, code: 'expected_text_not_found' },
  { on: PAYMENT, draft: { op: 'replace_text', expected: 'ч', replacement: 'x' }, code: 'ambiguous_text' },
  { on: PENALTY, draft: { op: 'replace_text', expected: 'пеню, если', replacement: 'x' }, code: 'revision_in_the_way' },
  { on: PENALTY, draft: { op: 'revoke_own', expected: 'начислить' }, code: 'not_own_edit' },
  {
    on: 'г. Москва, 1.1.27',
    draft: { op: 'replace_text', expected: 'Москва, 1.1', replacement: 'x' },
    code: 'unsupported_paragraph',
  },
];

test.each(REFUSALS)('takes the whole batch back when one operation fails: $code', async ({ on, draft, code }) => {
  const sample = await openSample();
  const before = await readFile(sample.path);
  const good = (await sample.paragraphs()).find(({ text }) => text === LAST);
  const bad = (await sample.paragraphs()).find(({ text }) => text === on);
  // The good operation stands first and is applied before the other fails, so there is something
  // to take back. Its index is 1 on purpose: the receipt must name the failed operation by its own
  // `index`, 0, and not by its place in the list.
  const receipt = await sample.send([
    { index: 1, op: 'replace_text', paragraph: good?.start, expected: 'досрочно', replacement: 'в любое время' },
    { index: 0, paragraph: bad?.start ?? 7, ...draft },
  ]);
  expect(receipt).toMatchObject({ status: 'rolled_back', applied: 0, failed: { index: 0, code } });
  expect(await readFile(sample.path)).toEqual(before);
});

test('never writes over what another program has saved since the reading', async () => {
  const sample = await openSample();
  const other = await word.open(sample.path);
  const paragraph = (await sample.paragraphs()).find(({ text }) => text === PAYMENT)?.start;
  // A second driver on the same path plays the other program: it saves after the first one has
  // read.
  await other.person.change?.run('10 => 30');
  const operation = { index: 0, op: 'replace_text', paragraph, expected: 'рабочих', replacement: 'календарных' };
  expect(await sample.send([operation])).toMatchObject({ status: 'rolled_back', failed: { code: 'document_changed' } });
  expect(await sample.texts()).toContain(PAYMENT.replace('10', '30'));
  // The same operation now passes because the reading one line above has made the new contents
  // known. Its address still holds, since «30» is as long as «10».
  expect(await sample.send([operation])).toMatchObject({ status: 'applied' });
  expect(await sample.texts('own')).toContain(PAYMENT.replace('10 рабочих', '30 календарных'));
});

test('a batch that cannot be saved has not happened', async () => {
  const sample = await openSample();
  await sample.paragraphs();
  const folder = dirname(sample.path);
  // With the folder gone the path leads nowhere. Such a file error has no code of its own and is
  // reported as `editor_failed`.
  await rename(folder, `${folder}-gone`);
  const operation = { index: 0, op: 'replace_text', paragraph: 0, expected: 'Договор', replacement: 'Соглашение' };
  expect(await sample.send([operation])).toMatchObject({ status: 'rolled_back', failed: { code: 'editor_failed' } });
  await rename(`${folder}-gone`, folder);
  expect(await sample.texts('own')).toContain('Договор возмездного оказания услуг № 17');
});

test('puts a PDF beside the document and never replaces a file', async () => {
  const sample = await openSample();
  const taken = sample.path.replace('.docx', '.pdf');
  await writeFile(taken, 'mine');
  const before = await readFile(sample.path);
  // No reading comes before this: a batch that only exports changes nothing, so the driver does
  // not ask for one.
  const receipt = await sample.send([{ index: 0, op: 'export_pdf' }]);
  const path = sample.path.replace('.docx', ' (2).pdf');
  expect(receipt).toMatchObject({ status: 'applied', exported: { path, pendingRevisions: 2 } });
  expect((await readFile(path)).subarray(0, 5).toString()).toBe('%PDF-');
  expect(await readFile(taken, 'utf8')).toBe('mine');
  expect(await readFile(sample.path)).toEqual(before);
  // The document, the PDF that was there before and the new one: no temporary file may stay
  // behind.
  expect(await readdir(dirname(sample.path))).toHaveLength(3);
});

test('the PDF has the text of frames, and the number that a page field in the text shows', async () => {
  const document = await openWordPackage(await readFile(SAMPLE));
  document.root
    .child('w:body')
    ?.prepend(
      xml(
        '<w:p><w:fldSimple w:instr="PAGE"><w:r><w:t>из 41</w:t></w:r></w:fldSimple><w:r><w:pict><w:txbxContent><w:p><w:r><w:t>в рамке</w:t></w:r></w:p></w:txbxContent></w:pict></w:r></w:p>',
      ),
    );
  const { html } = await pageLayout(document);
  // Tags become spaces so that only the text counts. The page field has to show the result stored
  // in the file, «из 41», with the text of the frame after it.
  expect(html.replace(/<[^>]*>/g, ' ')).toMatch(/из 41\s+в рамке/);
});

test('the person selects, types, accepts and undoes', async () => {
  const sample = await openSample();
  const { select, change, accept, undo } = sample.document.person;
  await select?.run('рабочих дней');
  // The new title is four characters longer, 23 instead of 19, and stands before the selected
  // words. The selection must be found again by its text, not at its old offset.
  await change?.run('Договор возмездного => Соглашение о возмездном');
  const { start, end, text } = await sample.selection();
  expect(text).toBe('рабочих дней');
  const place = (await sample.paragraphs()).find((paragraph) => paragraph.text === PAYMENT);
  expect(start - (place?.start ?? 0)).toBe(PAYMENT.indexOf('рабочих дней'));
  expect(end - start).toBe(text.length);

  await sample.edit(PAYMENT, 'approved', { op: 'replace_text', expected: '10', replacement: '15' });
  await accept?.run('');
  expect(await sample.texts()).toContain(PAYMENT.replace('10', '15'));
  // The first undo takes back only the acceptance, so the approved text has «10» again while the
  // edit is pending once more. The second takes back the edit itself, which is why the own layer
  // is checked after it.
  await undo?.run('');
  expect(await sample.texts()).toContain(PAYMENT);
  await undo?.run('');
  expect(await sample.texts('own')).toContain(PAYMENT);
});
