/*
 * Checks saveAttachment against real temporary folders: which name a file gets on disk, that an
 * existing file keeps its content, and which reason comes back when nothing can be written. The
 * save helper reduces an outcome to one string, the written name or the reason, so that both kinds
 * are compared alike.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { saveAttachment } from './save-attachment.ts';

const save = async (directory: string, filename: string, ownFolder = true, dataUrl = 'data:text/plain,new') => {
  const saved = await saveAttachment({ directory, dataUrl, filename }, ownFolder);
  return saved.ok ? basename(saved.value.path) : saved.reason;
};

// The name guard has to hold after cleaning: 'AGENTS.md. ' loses its dot and space, becomes a
// guarded name and so gets .txt. The long name is cut in its stem, from 120 letters to 100, and
// keeps .docx.
test.each([
  ['report.txt', 'report.txt'],
  ['../../etc/passwd', 'passwd'],
  ['C:\\Документы\\ отчёт.docx ', 'отчёт.docx'],
  ['.bashrc', 'bashrc'],
  ['..', 'attachment'],
  ['Agents.MD', 'Agents.MD.txt'],
  ['opencode.json', 'opencode.json.txt'],
  ['AGENTS.md. ', 'AGENTS.md.txt'],
  ['отчёт.txt:скрытый', 'отчёт.txt скрытый'],
  [`${'я'.repeat(120)}.docx`, `${'я'.repeat(100)}.docx`],
])('%j is written as a file of the chat, and as no rule for the agent', async (filename, written) => {
  const folder = temporaryFolder();
  expect(await save(folder, filename)).toBe(written);
  expect(readdirSync(folder)).toEqual([written]);
});

test('a file never takes the place of another, and what cannot be written is told', async () => {
  const folder = temporaryFolder();
  expect(await save(folder, 'AGENTS.md', false, 'data:,old')).toBe('AGENTS.md');
  // The awaits in the array run one after another, so the second 'план' finds the first already
  // there.
  expect([await save(folder, 'AGENTS.md', false), await save(folder, 'план'), await save(folder, 'план')]).toEqual([
    'AGENTS (1).md',
    'план',
    'план (1)',
  ]);
  expect(readFileSync(`${folder}/AGENTS.md`, 'utf8')).toBe('old');
  expect(await save('', 'a.txt')).toBe('This chat has no working folder to save the file in');
  expect(await save(folder, 'a.txt', true, 'nothing')).toBe('Attachment could not be decoded');
  expect(await save(`${folder}/missing`, 'a.txt')).toContain('не нашлись');
});
