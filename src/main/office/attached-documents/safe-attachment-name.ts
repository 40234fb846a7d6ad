import { isEngineInstructionFile, isEngineRuleFile } from '../../../contract/guarded-names.ts';
import { cutText } from '../../../shared/cut-text.ts';

const NAME_MAX_LENGTH = 120;

/** A name that stays in its folder. In a chat's own folder no attachment becomes a rule that the engine would follow. */
export function safeAttachmentName(filename: string, ownFolder: boolean): string {
  const last = filename.split(/[\\/]/).at(-1) ?? '';
  const clean = last.replaceAll('\0', '').replace(/^[.\s]+/, '');
  const name = cutText(clean.trimEnd(), NAME_MAX_LENGTH) || 'attachment';
  return ownFolder && (isEngineRuleFile(name) || isEngineInstructionFile(name)) ? `${name}.txt` : name;
}
