/*
 * Loads a skill's instructions by name and adds the paths of the other files in its folder, so
 * that the model can open them later. The name is looked up first, then permission is asked, and
 * the disk is read last.
 */
import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import type { EngineConfiguration } from '../configuration/engine-configuration.ts';
import { defineTool } from './engine-tool.ts';

export const skillTool = (configuration: Pick<EngineConfiguration, 'skills'>) =>
  defineTool({
    id: 'skill',
    description: 'Loads a skill: instructions for a kind of task, from the list of available skills.',
    args: { name: z.string().min(1) },
    async execute({ name }, call) {
      const skills = configuration.skills(call.directory);
      const skill = skills.find((each) => each.name === name);
      // The names on offer go into the error, so the model can correct itself with its next call.
      if (!skill) {
        const names = skills.map((each) => each.name).join(', ') || 'none';
        throw new Error(`Skill "${name}" not found. Use one of the available skills: ${names}.`);
      }
      await call.ask({ permission: 'skill', patterns: [name], always: [name], metadata: { title: name } });
      const folder = dirname(skill.location);
      const entries = await readdir(folder, { recursive: true, withFileTypes: true });
      // The listing covers subfolders too, so each name is joined to its own parent. The skill's
      // own file is left out by comparing paths as strings.
      const files = entries
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name))
        .filter((path) => path !== skill.location);
      const text = await readFile(skill.location, 'utf8');
      const others = files.length > 0 ? `\n\nFiles of this skill, to open with read:\n${files.join('\n')}` : '';
      return { title: name, output: text + others, metadata: { name } };
    },
  });
