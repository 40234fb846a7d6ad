import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { PresetDocument } from '../../../contract/presets.ts';

export type PresetGroup = PresetDocument['groups'][number];
export type PresetPrompt = PresetGroup['prompts'][number];

const DEFAULT_PRESET_ICON = 'sparkles';
const DEFAULT_GROUP_ICON = 'folder';

export const blankPrompt = (): PresetPrompt => ({ title: '', message: '' });

export const blankGroup = (): PresetGroup => ({
  icon: DEFAULT_GROUP_ICON,
  title: '',
  jtbd: '',
  previewAssetId: null,
  prompts: [blankPrompt()],
});

export const blankPresetDocument = (): PresetDocument => ({
  title: '',
  icon: DEFAULT_PRESET_ICON,
  hero: { title: '', subtitle: '' },
  sites: [],
  skills: [],
  connectors: [],
  groups: [blankGroup()],
});

export function moveItem<Item>(items: readonly Item[], from: number, to: number): Item[] {
  return from in items ? items.toSpliced(from, 1).toSpliced(to, 0, items[from]!) : [...items];
}

/** Reads what can be used of a document that may break the rules, for its author to repair. Null when it is none. */
export function coercePresetDocument(value: unknown): PresetDocument | null {
  if (!isJsonObject(value)) return null;
  const { title, icon, sites, skills, connectors, groups } = value;
  if (typeof title !== 'string' && !Array.isArray(groups)) return null;
  const hero = asJsonObject(value.hero);
  return {
    title: textOr(title),
    icon: textOr(icon, DEFAULT_PRESET_ICON),
    hero: { title: textOr(hero.title), subtitle: textOr(hero.subtitle) },
    sites: textsOf(sites),
    skills: textsOf(skills),
    connectors: textsOf(connectors),
    groups: recordsOf(groups).map(readGroup),
  };
}

const readGroup = ({ icon, title, jtbd, prompts }: JsonObject): PresetGroup => ({
  icon: textOr(icon, DEFAULT_GROUP_ICON),
  title: textOr(title),
  jtbd: textOr(jtbd),
  // No server keeps pictures of groups yet, and would refuse one.
  previewAssetId: null,
  prompts: recordsOf(prompts).map((prompt) => ({ title: textOr(prompt.title), message: textOr(prompt.message) })),
});

const textOr = (value: unknown, otherwise = '') => (typeof value === 'string' ? value : otherwise);
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const textsOf = (value: unknown) => listOf(value).filter((entry) => typeof entry === 'string');
export const recordsOf = (value: unknown) => listOf(value).filter(isJsonObject);
