/*
 * Writes the system skills into one temporary folder twice, first with all applications on and
 * then with none, and compares the files there with the instruction files that are named for the
 * model.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { parseFrontMatter, skillFrontMatterYamlIssue } from '../../../contract/skill-front-matter.ts';
import { SYSTEM_SKILL_NAMES } from '../../../contract/system-skill-names.ts';
import { temporaryFolder } from '../test-engine.ts';
import { NO_OFFICE_APPS, systemInstructionFiles, writeSystemSkills } from './system-skills.ts';

const all = { documents: true, spreadsheets: true, presentations: true };
const none = { documents: false, ...NO_OFFICE_APPS };

test('the model is told of the applications that are switched on, and of no other', async () => {
  const folder = temporaryFolder();
  await writeSystemSkills(folder, '1.2.3', all);
  const files = systemInstructionFiles(folder, all);
  expect(files.map((file) => basename(file))).toEqual([
    'orvanta-document-rules.md',
    'orvanta-spreadsheet-rules.md',
    'orvanta-presentation-rules.md',
    'orvanta-browser-rules.md',
  ]);
  expect(files.map((file) => readFileSync(file, 'utf8')[0])).toEqual(['#', '#', '#', '#']);
  for (const name of SYSTEM_SKILL_NAMES) {
    const text = readFileSync(join(folder, name, 'SKILL.md'), 'utf8');
    expect(skillFrontMatterYamlIssue(text)).toBeNull();
    // Compares the entries in their order. Front matter that can't be parsed becomes an empty list
    // and fails here.
    expect([...(parseFrontMatter(text) ?? [])]).toEqual([
      ['name', name],
      ['description', expect.stringMatching(/./)],
      ['version', '1.2.3'],
    ]);
    expect(text).not.toContain('{{');
  }

  // The second write must clear what the first left as well as a file it never wrote. Only the
  // browser rules remain, as they depend on none of the three switches.
  writeFileSync(join(folder, 'added-by-hand.md'), '');
  await writeSystemSkills(folder, '1.2.3', none);
  expect(readdirSync(folder)).toEqual(['orvanta-browser-rules.md']);
  expect(systemInstructionFiles(folder, none)).toEqual([join(folder, 'orvanta-browser-rules.md')]);
});
