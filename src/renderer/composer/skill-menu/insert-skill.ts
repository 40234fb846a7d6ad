import { editField } from '../../kit/edit-field.ts';
import { insertSkillToken } from '../../skills/skill-mentions.ts';
import { replaceSlashQuery } from './slash-query.ts';

/** Mentions a skill in place of the "/…" that was typed for it, or else where the caret is. */
export function insertSkill(area: HTMLTextAreaElement, name: string, slash: number | null = null): void {
  const { value, selectionStart: caret } = area;
  area.focus();
  area.setSelectionRange(caret, caret);
  editField(area, slash === null ? insertSkillToken(value, caret, name) : replaceSlashQuery(value, caret, slash, name));
}
