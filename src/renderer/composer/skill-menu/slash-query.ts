import type { FieldEdit } from '../../kit/edit-field.ts';
import { insertSkillToken } from '../../skills/skill-mentions.ts';

/** Where a "/" stands that was typed just now and may begin the name of a skill. */
export function typedSlashAt(
  text: string,
  caret: number,
  { inputType, data }: Pick<InputEvent, 'inputType' | 'data'>,
): number | null {
  const at = caret - 1;
  const typed = inputType === 'insertText' && data === '/' && text[at] === '/';
  return typed && (at === 0 || /\s/.test(text.charAt(at - 1))) ? at : null;
}

/** What is written between that "/" and the caret; null once it can't be a name any more. */
export function slashQuery(text: string, caret: number, slash: number | null): string | null {
  if (slash === null || text[slash] !== '/' || caret <= slash) return null;
  const query = text.slice(slash + 1, caret);
  return /[\s/]/.test(query) ? null : query;
}

export function replaceSlashQuery(text: string, caret: number, slash: number, name: string): FieldEdit {
  return insertSkillToken(text.slice(0, slash) + text.slice(caret), slash, name);
}
