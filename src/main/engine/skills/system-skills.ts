/*
 * Puts the bundled skills and rules of the switched-on applications on disk, and names the rule
 * files that a chat begins with. One table ties each switch to its skill and its rules, and both
 * the writer and the listing filter it through the same helper. They have to be given the same
 * directory and switches, or the listing names files that were never written.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import browserRules from '../../../../resources/agent/browser-rules.md?raw';
import documentRules from '../../../../resources/agent/document-rules.md?raw';
import documents from '../../../../resources/agent/documents-skill.md?raw';
import presentationRules from '../../../../resources/agent/presentation-rules.md?raw';
import presentations from '../../../../resources/agent/presentations-skill.md?raw';
import spreadsheetRules from '../../../../resources/agent/spreadsheet-rules.md?raw';
import spreadsheets from '../../../../resources/agent/spreadsheets-skill.md?raw';
import { SYSTEM_SKILL_NAMES } from '../../../contract/system-skill-names.ts';
import { makePrivateDirectoryAsync, writePrivateFileAsync } from '../../data-folder/private-files.ts';
import { SKILL_FILE } from './skill-folders.ts';

/** The applications whose tools the model has, and is told how to use. */
export interface KnowledgeSwitches {
  readonly documents: boolean;
  readonly spreadsheets: boolean;
  readonly presentations: boolean;
}

/** While nobody knows the state of the add-ins. */
export const NO_OFFICE_APPS = { spreadsheets: false, presentations: false } as const;

interface AppKnowledge {
  readonly switchedBy: keyof KnowledgeSwitches;
  readonly skill: (typeof SYSTEM_SKILL_NAMES)[number];
  readonly template: string;
  readonly rulesFile: string;
  readonly rules: string;
}

/**
 * The order here is the order in which the instruction files are listed.
 */
const APP_KNOWLEDGE: readonly AppKnowledge[] = [
  {
    switchedBy: 'documents',
    skill: 'orvanta-documents',
    template: documents,
    rulesFile: 'orvanta-document-rules.md',
    rules: documentRules,
  },
  {
    switchedBy: 'spreadsheets',
    skill: 'orvanta-spreadsheets',
    template: spreadsheets,
    rulesFile: 'orvanta-spreadsheet-rules.md',
    rules: spreadsheetRules,
  },
  {
    switchedBy: 'presentations',
    skill: 'orvanta-presentations',
    template: presentations,
    rulesFile: 'orvanta-presentation-rules.md',
    rules: presentationRules,
  },
];
const BROWSER_RULES_FILE = 'orvanta-browser-rules.md';
const VERSION_SLOT = '{{version}}';

/**
 * The cast widens the list, since `includes` on literal names would not accept an arbitrary
 * string.
 */
export function isSystemSkill(name: string): boolean {
  return (SYSTEM_SKILL_NAMES as readonly string[]).includes(name);
}

const switchedOn = (switches: KnowledgeSwitches) => APP_KNOWLEDGE.filter(({ switchedBy }) => switches[switchedBy]);

/** The standing instructions that every chat begins with. */
export function systemInstructionFiles(directory: string, switches: KnowledgeSwitches): readonly string[] {
  // The browser rules hang on no switch: with all three off, the result is still one path.
  return [...switchedOn(switches).map(({ rulesFile }) => rulesFile), BROWSER_RULES_FILE].map((file) =>
    join(directory, file),
  );
}

/** Writes the folder anew: what was switched off, or added by hand, is gone. */
export async function writeSystemSkills(
  directory: string,
  version: string,
  switches: KnowledgeSwitches,
): Promise<void> {
  // `force` lets a first run pass, when there is no folder yet. This has to come before any
  // writing, as it takes the whole tree away.
  await rm(directory, { recursive: true, force: true, maxRetries: 3 });
  await makePrivateDirectoryAsync(directory);
  for (const { skill, template, rulesFile, rules } of switchedOn(switches)) {
    const folder = join(directory, skill);
    await makePrivateDirectoryAsync(folder);
    // The version goes in through a function because a plain replacement string would have
    // sequences such as `$&` interpreted.
    await writePrivateFileAsync(
      join(folder, SKILL_FILE),
      template.replaceAll(VERSION_SLOT, () => version),
    );
    await writePrivateFileAsync(join(directory, rulesFile), rules);
  }
  await writePrivateFileAsync(join(directory, BROWSER_RULES_FILE), browserRules);
}
