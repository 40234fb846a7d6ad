/*
 * Runs the tools against real files, a real ripgrep and a local web server, with only the
 * surrounding call faked. Before each test a new temporary folder is filled and the list of
 * permission questions emptied. `run` builds the call, records what the tool asks and can refuse
 * one permission. The tests then compare three things: what a tool returns, what it leaves on disk
 * and what it asked for.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { rgPath } from '@vscode/ripgrep';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { editTool, writeTool } from './edit-files.ts';
import type { EngineTool, PermissionQuestion, ToolCall } from './engine-tool.ts';
import { practiceRequests } from './practice-requests.ts';
import { createQuestionDesk, questionTool } from './question-desk.ts';
import { readTool } from './read-file.ts';
import { globTool, grepTool, listTool } from './search-files.ts';
import { skillTool } from './skill.ts';
import { webfetchTool, websearchTool } from './web.ts';

let folder = '';
let asked: PermissionQuestion[] = [];
const at = (name: string) => join(folder, 'chat', name);
const textAt = (name: string) => readFileSync(at(name), 'utf8');

beforeEach(() => {
  // The chat's folder is a child of this one, so `outside.md` lies beside the chat and yet within
  // the test's own space.
  folder = mkdtempSync(join(tmpdir(), 'orvanta-tools-'));
  asked = [];
  mkdirSync(at('reports'), { recursive: true });
  writeFileSync(at('notes.md'), 'one\ntwo\nthree\n');
  writeFileSync(at('reports/may.csv'), 'a;b\r\n1;2\r\n');
  writeFileSync(join(folder, 'outside.md'), 'outside');
  // Only the packaged ripgrep can be found, so the tests don't depend on an installed one.
  vi.stubEnv('PATH', dirname(rgPath));
});
afterEach(() => vi.unstubAllEnvs());

/**
 * `refused` names the permission that is denied; without it all are granted.
 */
function run(tool: EngineTool, args: JsonObject, refused?: string) {
  const call: ToolCall = {
    sessionID: 'ses',
    messageID: 'msg',
    callID: 'call',
    agent: 'orvanta',
    directory: join(folder, 'chat'),
    abort: new AbortController().signal,
    async ask(question) {
      // Recorded before the refusal, so a test can also see the question that was turned down.
      asked.push(question);
      if (question.permission === refused) throw new Error('refused');
    },
    show() {},
  };
  return tool.execute(args, call);
}
const permissions = () => asked.map(({ permission }) => permission);

test('a text is read by its lines, a picture is given as it is', async () => {
  expect(await run(readTool, { filePath: 'notes.md', offset: 2, limit: 1 })).toEqual({
    title: 'notes.md',
    output: '2\ttwo\n(There are 3 lines. Read on with offset 3.)',
  });
  // The content is no picture and the extension is in capitals: the type comes from the name,
  // whatever its case.
  writeFileSync(at('chart.PNG'), 'pixels');
  const { attachments } = await run(readTool, { filePath: at('chart.PNG') });
  expect(attachments).toEqual([
    { type: 'file', mime: 'image/png', url: `data:image/png;base64,${btoa('pixels')}`, filename: 'chart.PNG' },
  ]);
  expect(permissions()).toEqual(['read', 'read']);
});

test('an edit changes one place and keeps the line ends and the mode of the file', async () => {
  // Under a common umask of 022 a file created with 0o660 ends up with 0o640, so the check below
  // fails unless the rights are set again after writing.
  chmodSync(at('reports/may.csv'), 0o660);
  // The text to replace has a bare "\n" while the file has "\r\n"; it must match all the same, and
  // the added line must get the file's line end.
  await run(editTool, { filePath: 'reports/may.csv', oldString: 'a;b\n1', newString: 'a;b\n0\n1' });
  expect(textAt('reports/may.csv')).toBe('a;b\r\n0\r\n1;2\r\n');
  expect(statSync(at('reports/may.csv')).mode & 0o777).toBe(0o660);
  // Each "я" takes two bytes in UTF-8, so the name has 126 × 2 + 3 = 255 bytes, the usual limit
  // for one name. A draft named by lengthening it would not fit.
  const longest = `${'я'.repeat(126)}.md`;
  await run(writeTool, { filePath: `new/${longest}`, content: 'plan' });
  expect(textAt(`new/${longest}`)).toBe('plan');
  // Also proves that no draft is left beside the file.
  expect(readdirSync(at('new'))).toEqual([longest]);
  expect(asked.map(({ permission, patterns }) => [permission, ...patterns])).toEqual([
    ['edit', 'reports/may.csv'],
    ['write', `new/${longest}`],
  ]);
});

test('edits of one step all reach their file', async () => {
  const words = ['one', 'two', 'three'];
  // Started together on purpose: if each edit read the file before the others had written, the
  // last one would undo their changes.
  await Promise.all(
    words.map((word) => run(editTool, { filePath: 'notes.md', oldString: word, newString: `${word}!` })),
  );
  expect(textAt('notes.md')).toBe('one!\ntwo!\nthree!\n');
});

// Each row gives a title, a tool, its arguments and the words expected in the error. The ambiguous
// row counts on the three "e" in the notes, one in "one" and two in "three". The `s` flag lets a
// pattern reach across line breaks.
test.each<[string, EngineTool, JsonObject, RegExp]>([
  ['a missing file', readTool, { filePath: 'none.md' }, /none\.md does not exist.*list or glob/],
  ['a missing folder', grepTool, { pattern: 'x', path: 'none' }, /none does not exist/],
  ['a path through a file', writeTool, { filePath: 'notes.md/x', content: '' }, /notes\.md\/x leads to a file/],
  ['a folder', readTool, { filePath: 'reports' }, /reports is a folder/],
  ['a range past the end', readTool, { filePath: 'notes.md', offset: 9 }, /only 3 lines/],
  ['wrong arguments', readTool, { path: 'notes.md' }, /don't fit read.*filePath/s],
  ['a text that the file lacks', editTool, { filePath: 'notes.md', oldString: 'x', newString: '' }, /no such text/],
  ['an ambiguous text', editTool, { filePath: 'notes.md', oldString: 'e', newString: '' }, /3 times.*replaceAll/],
  ['a broken pattern', grepTool, { pattern: '(' }, /search failed.*regex/s],
  ['another protocol', webfetchTool, { url: 'file:///etc/passwd' }, /no web address/],
])('%s is refused in words that help', async (_, tool, args, words) => {
  await expect(run(tool, args)).rejects.toThrow(words);
});

test('nothing outside the folder is touched unasked, by whatever path', async () => {
  // Two ways out through links: `up` leads to the parent folder, and `draft.md` to a file that
  // doesn't exist yet, so its target can't be found by looking for an existing file.
  symlinkSync(folder, at('up'));
  symlinkSync(join(folder, 'not-yet.md'), at('draft.md'));
  for (const filePath of ['../outside.md', join(folder, 'outside.md'), 'up/outside.md', 'draft.md']) {
    asked = [];
    await expect(run(writeTool, { filePath, content: '' }, 'external_directory')).rejects.toThrow('refused');
    // The match demands a list of exactly one question, so the refusal has to come before the tool
    // asks to write.
    expect(asked).toMatchObject([{ patterns: [`${folder}/*`], metadata: { directory: join(folder, 'chat') } }]);
  }
  expect(readFileSync(join(folder, 'outside.md'), 'utf8')).toBe('outside');

  asked = [];
  // Now everything is granted, and the text lands where the link leads. The second question names
  // both the link and its target, so rules for either path can apply.
  await run(writeTool, { filePath: 'draft.md', content: 'allowed' });
  expect(readFileSync(join(folder, 'not-yet.md'), 'utf8')).toBe('allowed');
  expect(asked[1]).toMatchObject({ permission: 'write', patterns: ['draft.md', '../not-yet.md'] });
});

test('files are listed, found by name and searched', async () => {
  expect((await run(listTool, {})).output).toBe('notes.md\nreports/');
  expect((await run(globTool, { pattern: './reports/**/*.csv' })).output).toBe(at('reports/may.csv'));
  // "t.o" fits "two" but not "three". The file name stands on a line of its own above the match.
  expect((await run(grepTool, { pattern: 't.o', include: '*.md' })).output).toBe(`${at('notes.md')}\n2:two`);
  expect((await run(grepTool, { pattern: 'four' })).output).toBe('Nothing fits four.');
  // This folder holds no ripgrep, so the lookup has to fail with advice instead of an empty
  // result.
  vi.stubEnv('PATH', folder);
  await expect(run(globTool, { pattern: '*' })).rejects.toThrow(/ripgrep \(rg\) is missing/);
});

test('a page comes as Markdown, and another site that it leads on to is asked about anew', async () => {
  const site = createServer(({ url }, response) => {
    const { port } = site.address() as AddressInfo;
    // Both names lead to this machine, but the host differs, which is enough to count as another
    // site.
    if (url === '/moved') return response.writeHead(302, { location: `http://localhost:${port}/` }).end();
    if (url === '/table.xlsx') return response.writeHead(200, { 'content-type': 'application/zip' }).end();
    response.writeHead(200, { 'content-type': 'text/html' });
    // The second title inside the picture and the script must both vanish from the result, and the
    // entity must become a real dash.
    return response.end(
      '<title>Курсы &mdash; май</title><svg><title>x</title></svg><script>x</script><h2>Май</h2><table><tr><td>$</td><td>90</td></tr></table>',
    );
  }).listen(0, '127.0.0.1');
  // Registered before the checks, so the server is closed even when one of them fails.
  onTestFinished(() => void site.close());
  // Port 0 lets the system choose, and the address can be read only once the server listens.
  await vi.waitFor(() => expect(site.listening).toBe(true));
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

  const { output } = await run(webfetchTool, { url: `${address}/moved` });
  expect(output).toBe('# Курсы — май\n\n## Май\n\n$ | 90');
  // One question for each host, in the order of the visit.
  expect(asked.map(({ metadata }) => new URL(String(metadata.url)).hostname)).toEqual(['127.0.0.1', 'localhost']);
  await expect(run(webfetchTool, { url: `${address}/table.xlsx` })).rejects.toThrow('application/zip');
});

test('a search gives pages in the form that the list of sources reads', async () => {
  const { output } = await run(websearchTool, { query: 'какой сегодня курс доллара' });
  const [first] = JSON.parse(output).results;
  expect(first).toMatchObject({ title: 'Официальные курсы валют Банка России', url: expect.stringMatching(/^https:/) });
});

test('a question waits for its answers', async () => {
  const desk = createQuestionDesk({ events: { publish() {} } });
  const options = [{ label: 'Да', description: '' }];
  const questions = [
    { question: 'Отправить?', header: 'Письмо', options },
    { question: 'Кому?', header: 'Адрес', options },
  ];
  // Not awaited yet: the promise stays open until the reply further down.
  const answer = run(questionTool(desk), { questions });
  // The tool first awaits its permission, so the request reaches the desk a little later.
  await vi.waitFor(() => expect(desk.pending(join(folder, 'chat'))).toHaveLength(1));
  const [request] = desk.pending(join(folder, 'chat'));
  // The questions above leave both fields out, so these values come from the schema's defaults.
  expect(request?.questions[0]).toMatchObject({ custom: true, multiple: false });
  // The empty second list stands for a question left unanswered, and the output has to say so.
  desk.reply(request!.id, [['Да'], []]);
  expect(await answer).toMatchObject({
    output: 'Отправить?\nДа\n\nКому?\n(no answer: decide by yourself)',
    metadata: { answers: [['Да'], []] },
  });
});

test('a skill brings its text and names its files', async () => {
  // The skill lies in the chat's folder itself, which makes the report in the subfolder one of its
  // files.
  writeFileSync(at('SKILL.md'), 'How to write letters');
  const skills = () => [{ name: 'letters', description: '', location: at('SKILL.md') }];
  const { output } = await run(skillTool({ skills }), { name: 'letters' });
  expect(output).toMatch(/^How to write letters\n.*reports\/may\.csv/s);
  await expect(run(skillTool({ skills }), { name: 'songs' })).rejects.toThrow('Skill "songs" not found');
});

test('what an absent browser or office program would ask can be asked by its name alone', async () => {
  for (const tool of practiceRequests) {
    await run(tool, {});
    await expect(run(tool, {}, tool.id)).rejects.toThrow('refused');
    // The last entry comes from the refused run, since questions are recorded before they are
    // denied.
    expect(asked.at(-1)).toMatchObject({ permission: tool.id, always: [] });
  }
  // Relies on the order of the practice requests: the first one has to be the one that asks about
  // a site.
  expect(asked[0]).toMatchObject({ patterns: ['shop.example'], metadata: { site: 'https://shop.example' } });
});
