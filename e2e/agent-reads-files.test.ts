/*
 * Sends a Word document in one chat, then has the agent find and read it from another. The tools
 * are called by name through the chat, and what one answers feeds the next: the search gives the
 * file's id, and a find inside the file gives the address to read. The person's consent is asked
 * once, between the search and the first reading.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { docxOf, wordParagraph } from '../stand-ins/box/documents/test-docx.ts';
import { chatInEngine } from './chat-in-engine.ts';
import { dropFile } from './drop-file.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

/**
 * The value 1 points to the style with `styleId` 1 below, whose name "heading 1" makes the
 * paragraph a heading.
 */
const heading = (words: string) => wordParagraph(words, '<w:pStyle w:val="1"/>');
const row = (...cells: readonly string[]) =>
  `<w:tr>${cells.map((words) => `<w:tc>${wordParagraph(words)}</w:tc>`).join('')}</w:tr>`;
/**
 * Two headings make two sections, so the paragraph is expected under s1 and the table under s2.
 */
const CONTRACT = docxOf(
  [
    heading('Предмет'),
    wordParagraph('Стороны связаны двумя договорами.'),
    heading('Цены'),
    `<w:tbl>${row('Город', 'Цена')}${row('Пермь', '500')}</w:tbl>`,
  ].join(''),
  { styles: '<w:style w:type="paragraph" w:styleId="1"><w:name w:val="heading 1"/></w:style>' },
);

let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  server = await startOwnServer({ settings: { wordMs: 5 } });
  app = await server.launch();
  await app.signIn(server.accounts[0]);
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

async function answered(): Promise<string> {
  // Waiting for the button to appear first keeps an answer that hasn't begun from being taken for
  // one that has ended.
  await app.stop.waitFor();
  await app.stop.waitFor({ state: 'detached' });
  return (await chatInEngine(app.page)).lastText;
}

/** Has the agent call a tool, and gives what it has answered. */
async function call(tool: string, args: object): Promise<string> {
  await app.say(`вызови ${tool} ${JSON.stringify(args)}`);
  return answered();
}

test('the agent finds a file of an earlier chat, and reads it in parts once the person has agreed', async () => {
  const { page } = app;
  await app.field.fill('Это на потом');
  await dropFile(app, 'Договор поставки.docx', CONTRACT);
  await page.keyboard.press('Enter');
  await answered();
  // The query has a word more than the file's name and another order, so a plain search for the
  // whole phrase would miss it.
  const found = await call('files_search', { query: 'наш договор, поставки' });
  const [fileId] = /fil_[0-9a-f]{32}/.exec(found) ?? [];
  expect(found).toContain('Договор поставки.docx');

  // The server doesn't know a chat before its first answer has ended.
  await page.keyboard.press('Control+N');
  // `call` would wait for the end of the answer, which can't come before the person has replied to
  // the question below.
  await app.say(`вызови files_outline {"fileId":"${fileId}"}`);
  const question = page.getByRole('alertdialog', { name: 'Orvanta нашла файл' });
  await question.getByText('«Договор поставки.docx»').waitFor();
  await question.getByRole('button', { name: 'Да' }).click();
  expect(await answered()).toMatch(/s1 Предмет.*s2 Цены/s);
  await page.getByText('Orvanta взял файл «Договор поставки.docx»').waitFor();

  // Nobody is asked again: each of these would wait for the person.
  const [, address] = /(s1\/\w+): .*\*\*договорами\*\*/.exec(await call('files_find', { query: 'договор' })) ?? [];
  // The address is cut from the line of the find that marks "договорами". That hit also shows that
  // "договор" finds its other forms.
  expect(await call('files_read', { fileId, address })).toContain('Стороны связаны двумя договорами.');
  // The `s` flag lets the dots cross line ends, so the header and the row may stand on separate
  // lines.
  expect(await call('files_tables', { fileId })).toMatch(/s2\/\w+.*Город.*Пермь/s);
});
