import { jsonObjectIn } from '../shared/json-object-in.ts';
import { askApplication, wholeText } from './calls/ask-application.ts';
import type { PluginSettings } from './plugin-settings.ts';

const SKILLS_SEARCH_LINE = 'Остальные навыки ищи через search_tools.';
const LIST_START = '<available_skills>';
const LIST_END = '</available_skills>';
/** One skill of the engine's list: the whole element, and its name within. */
export const SKILL_ENTRY = /<skill>(?:(?!<\/skill>).)*?<name>(.*?)<\/name>.*?<\/skill>/gs;
const ENTRY_AND_SPACE = new RegExp(`${SKILL_ENTRY.source}\\s*`, SKILL_ENTRY.flags);

/** Where tools are found by search, so are skills: the list keeps only those that the server names. */
export async function trimSkillsForSearch(settings: PluginSettings, system: string[]): Promise<void> {
  const place = system.findIndex((text) => text.includes(LIST_START));
  if (place < 0) return;
  const keep = await readSkillsPolicy(settings).catch(() => null);
  if (!keep) return;
  system[place] = system[place]!.replace(ENTRY_AND_SPACE, (entry, name: string) =>
    keep.has(name.trim()) ? entry : '',
  ).replace(LIST_END, `${LIST_END}\n${SKILLS_SEARCH_LINE}`);
}

/** The names to keep; null when the list stays whole. */
async function readSkillsPolicy(settings: PluginSettings): Promise<ReadonlySet<unknown> | null> {
  const { skillsUrl: url } = settings;
  if (!url) return null;
  const answer = await askApplication(settings, { url });
  const policy = jsonObjectIn(await wholeText(answer));
  return policy?.search === true && Array.isArray(policy.keep) ? new Set(policy.keep) : null;
}
