/*
 * Turns the files of one group into skillMd and a sorted list of references, or into a refusal
 * worded for the person. It first settles which SKILL.md is the skill's own, then takes the files
 * under that folder, and reads them only after their number is known to be within the limit. The
 * first file that fails ends the work, so a bundle is never partial.
 */
import { bytesToBase64 } from '../../../contract/base64-text.ts';
import { describeStringDefect } from '../../../contract/canonical-json.ts';
import {
  MAX_SKILL_FILE_BYTES,
  MAX_SKILL_REFERENCE_COUNT,
  SKILL_REFERENCE_BASE64,
  type SkillBundleContent,
  type SkillReference,
} from '../../../contract/skill-bundle.ts';
import { strictUtf8 } from '../../../contract/utf8.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { NO_DETAIL, skillRejectionPhrase } from '../../wording/skill-rejections.ts';
import { type ChosenFile, isSkillFile } from './chosen-files.ts';

const depthOf = ({ path }: Pick<ChosenFile, 'path'>) => path.split('/').length;

/** Makes what the server takes for a skill of the files of its folder; a refusal tells the person what to mend. */
export async function buildBundle(files: readonly Omit<ChosenFile, 'name'>[]): Promise<Result<SkillBundleContent>> {
  // The shallowest SKILL.md wins, and the first given wins among equals, as the sort is stable.
  // Deeper ones become references.
  const [entry] = files.filter(({ path }) => isSkillFile(path)).toSorted((one, other) => depthOf(one) - depthOf(other));
  if (!entry) {
    const closed = files.find(({ isClosedFolder }) => isClosedFolder);
    return refusal(
      closed
        ? `Не удалось прочитать папку ${shownName(closed.path)} — проверьте, что она доступна, и выберите её снова`
        : 'В выбранной папке нет SKILL.md — это не навык',
    );
  }
  const bytes = await entry.read().catch(() => null);
  if (!bytes) return refusal('Не удалось прочитать SKILL.md — проверьте, что файл доступен, и выберите его снова');
  const skillMd = textOf(bytes);
  if (skillMd === null) return refusal('SKILL.md сохранён не в UTF-8 — пересохраните его в кодировке UTF-8');

  // kit/mail/SKILL.md gives kit/mail/, and a bare SKILL.md gives an empty root, under which every
  // path falls.
  const root = entry.path.replace(/[^/]*$/, '');
  // Noise is judged on the path after the root is cut off, so a dotted folder above the skill
  // doesn't empty it.
  const beside = files
    .filter((file) => file !== entry && file.path.startsWith(root))
    .map(({ path, read }) => ({ path: path.slice(root.length), read }))
    .filter(({ path }) => path !== '' && !isNoise(path));
  // Somebody may have chosen a whole disk: nothing of it is read in vain.
  if (beside.length > MAX_SKILL_REFERENCE_COUNT) {
    return refusal(skillRejectionPhrase('too_many_references', { ...NO_DETAIL, limit: MAX_SKILL_REFERENCE_COUNT })!);
  }
  const references: SkillReference[] = [];
  for (const { path, read } of beside) {
    // One byte beyond the maximum is enough to tell a file that is too large from one that just
    // fits, without loading the rest.
    const content = await read(MAX_SKILL_FILE_BYTES + 1).catch(() => null);
    if (!content) {
      return refusal(
        `Не удалось прочитать файл ${shownName(path)} — проверьте, что он доступен, или уберите его из папки навыка`,
      );
    }
    if (content.length > MAX_SKILL_FILE_BYTES) {
      const detail = { ...NO_DETAIL, limit: MAX_SKILL_FILE_BYTES, file: path };
      return refusal(skillRejectionPhrase('reference_too_large', detail)!);
    }
    references.push(skillReferenceFromBytes(path, content));
  }
  // Sorting makes the result independent of the order in which the files were chosen.
  references.sort((one, other) => one.path.localeCompare(other.path));
  return success({ skillMd: skillMd.replace(/^\uFEFF/, ''), references });
}

/** What version control and the system's file manager leave behind. */
const isNoise = (path: string) => path.split('/').some((segment) => segment.startsWith('.'));

/** Null for what is no text. */
function textOf(bytes: Uint8Array<ArrayBuffer>): string | null {
  // The strict decoder throws on malformed bytes instead of replacing them, and the catch turns
  // that into null.
  try {
    return strictUtf8.decode(bytes);
  } catch {
    return null;
  }
}

function skillReferenceFromBytes(path: string, bytes: Uint8Array<ArrayBuffer>): SkillReference {
  const text = textOf(bytes);
  // Text with a defect is sent as base64 as well, although it decoded, so its bytes arrive
  // unchanged. Plain text carries no encoding field.
  if (text !== null && describeStringDefect(text) === null) return { path, content: text };
  return { path, content: bytesToBase64(bytes), encoding: SKILL_REFERENCE_BASE64 };
}
