import type { z } from 'zod';
import { type PresetDocument, presetDocumentSchema, presetSkillMentions } from '../../../contract/presets.ts';

/** What there is to say of the fields of a document, by their keys. */
export type FieldMessages = Readonly<Record<string, string>>;

export const fieldKey = (...path: readonly PropertyKey[]) => path.join('.');

type PresetCheck =
  /** As it will be stored. */
  { readonly ok: true; readonly document: PresetDocument } | { readonly ok: false; readonly errors: FieldMessages };

export function validatePresetDocument(document: PresetDocument): PresetCheck {
  const read = presetDocumentSchema.safeParse(document);
  if (read.success) return { ok: true, document: read.data };
  const errors: Record<string, string> = {};
  for (const issue of read.error.issues) {
    const key = fieldKey(...issue.path);
    errors[key] ??= issueMessage(key, issue);
  }
  return { ok: false, errors };
}

export const SITE_EXAMPLE = 'seller.ozon.ru';

export const NO_SUCH_SKILL = 'Такого навыка нет в каталоге';
export const NO_SUCH_CONNECTOR = 'Такого коннектора нет в каталоге';

const DISTINCT_MESSAGE: ReadonlyMap<string, string> = new Map([
  ['sites', 'Сайты повторяются'],
  ['skills', 'Навыки повторяются'],
  ['connectors', 'Коннекторы повторяются'],
]);

function issueMessage(key: string, issue: z.core.$ZodIssue): string {
  if (issue.code === 'too_small') return tooFewMessage(key);
  if (issue.code === 'too_big') {
    return issue.origin === 'array' ? `Не больше ${issue.maximum}` : `Не длиннее ${issue.maximum} знаков`;
  }
  if (issue.code === 'invalid_format') return badNameMessage(key);
  return DISTINCT_MESSAGE.get(key) ?? (key.startsWith('sites.') ? siteMessage(issue) : 'Проверьте поле');
}

/** Only a file brings names that no skill or connector can have. */
function badNameMessage(key: string): string {
  if (key.startsWith('skills.')) return NO_SUCH_SKILL;
  return key.startsWith('connectors.') ? NO_SUCH_CONNECTOR : 'Выберите иконку из списка';
}

function tooFewMessage(key: string): string {
  if (key === 'groups') return 'Нужна хотя бы одна группа';
  return key.endsWith('.prompts') ? 'В группе нужен хотя бы один промпт' : 'Заполните поле';
}

const siteMessage = ({ message }: z.core.$ZodIssue) =>
  message.includes('credentials')
    ? 'Адрес без логина и пароля'
    : `Не похоже на адрес сайта — например, ${SITE_EXAMPLE}`;

export const unknownSkillWarning = (skill: string) =>
  `Навыка /${skill} нет в каталоге — текст уйдёт модели как обычный`;

/** Says of each prompt which skill it names in vain. */
export function promptWarnings(document: PresetDocument, knownSkills: ReadonlySet<string>): FieldMessages {
  return warningsOf(presetSkillMentions(document).filter(({ skill }) => !knownSkills.has(skill)));
}

interface UnknownMention {
  readonly group: number;
  readonly prompt: number;
  readonly skill: string;
}

export function warningsOf(mentions: readonly UnknownMention[]): FieldMessages {
  const warnings: Record<string, string> = {};
  for (const { group, prompt, skill } of mentions) {
    warnings[fieldKey('groups', group, 'prompts', prompt, 'message')] ??= unknownSkillWarning(skill);
  }
  return warnings;
}
