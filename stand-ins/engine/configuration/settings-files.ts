import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import {
  isEngineInstructionFile,
  isEngineRuleDirectory,
  isEngineRuleFile,
} from '../../../src/contract/guarded-names.ts';
import { isJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import { folderSettingsSchema } from './configuration-schema.ts';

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

const TEXT_OR_REMARK = /("(?:\\.|[^"\\])*")|\/\/.*|\/\*[\s\S]*?\*\//g;
const TEXT_OR_LAST_COMMA = /("(?:\\.|[^"\\])*")|,(?=\s*[}\]])/g;

/** A JSON record, which may hold remarks and a comma after the last member. */
export function readSettings(file: string): JsonObject {
  const text = readFileSync(file, 'utf8');
  const bare = [TEXT_OR_REMARK, TEXT_OR_LAST_COMMA].reduce(
    (left, dropped) => left.replace(dropped, (_, kept?: string) => kept ?? ''),
    text,
  );
  const settings = jsonObjectIn(bare);
  // Without the parser's own message: it quotes the text, which may hold secrets.
  if (!settings) throw new Error(`${file} holds no JSON record`);
  return settings;
}

/** `added` over `settings`: records are joined member by member, lists end to end, anything else is replaced. */
export function withSettings(settings: JsonObject, added: JsonObject): JsonObject {
  const joined = Object.entries(added).map(([name, value]) => {
    const before = Object.hasOwn(settings, name) ? settings[name] : undefined;
    if (isJsonObject(before) && isJsonObject(value)) return [name, withSettings(before, value)];
    if (Array.isArray(before) && Array.isArray(value)) return [name, [...before, ...value]];
    return [name, value];
  });
  return Object.fromEntries([...Object.entries(settings), ...joined]);
}

const told = new Set<string>();

/** Folders are read at every question; what is wrong there is said when it is first seen. */
export function warnOnce(text: string): void {
  if (told.has(text)) return;
  told.add(text);
  console.warn(text);
}
