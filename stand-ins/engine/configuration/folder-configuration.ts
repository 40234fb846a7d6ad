import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import {
  isEngineInstructionFile,
  isEngineRuleDirectory,
  isEngineRuleFile,
} from '../../../src/contract/guarded-names.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import { folderSettingsSchema } from './configuration-schema.ts';
import { readSettings, withSettings } from './settings-file.ts';
import { warnOnce } from './warn-once.ts';

/**
 * What a conversation's own folder changes in the configuration: its rule files, its instruction files, and the
 * skills and plugins of its rule folder. The folders above it count for nothing.
 */
export function folderConfiguration(folder: string): JsonObject {
  const ruleFolders = entriesOf(folder, isEngineRuleDirectory);
  const inRuleFolders = (name: RegExp) => ruleFolders.flatMap((place) => entriesOf(place, (entry) => name.test(entry)));
  const settings = [folder, ...ruleFolders].flatMap((place) => entriesOf(place, isEngineRuleFile)).map(settingsOf);
  const files = {
    instructions: entriesOf(folder, isEngineInstructionFile),
    skills: { paths: inRuleFolders(/^skills?$/) },
    plugin: inRuleFolders(/^plugins?$/).flatMap((place) => entriesOf(place, (name) => /\.[cm]?[jt]s$/.test(name))),
  };
  return [...settings, files].reduce(withSettings, {});
}

function entriesOf(folder: string, fits: (name: string) => boolean): readonly string[] {
  try {
    return readdirSync(folder)
      .filter(fits)
      .map((name) => join(folder, name));
  } catch {
    return [];
  }
}

/** A file that can't be used changes nothing. */
function settingsOf(file: string): JsonObject {
  try {
    const settings = readSettings(file);
    const { error } = folderSettingsSchema.safeParse(settings);
    if (!error) return settings;
    warnOnce(`${file} was left out:\n${z.prettifyError(error)}`);
  } catch (error) {
    warnOnce(`${file} was left out: ${messageOf(error)}`);
  }
  return {};
}
