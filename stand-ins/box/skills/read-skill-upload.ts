/*
 * Checks a value of unknown shape against the bundle schema and answers either the parsed skill or
 * a list of rejections, so that callers branch on `ok`.
 */
import {
  MAX_SKILL_REFERENCE_COUNT,
  type SkillBundleRejection,
  skillBundleRejections,
} from '../../../src/contract/skill-bundle.ts';
import { skillBundleBodySchema, type UploadedSkill } from '../../../src/contract/skill-front-matter.ts';

type UploadReading =
  | { readonly ok: true; readonly skill: UploadedSkill }
  | { readonly ok: false; readonly rejected: readonly SkillBundleRejection[] };

/** A skill as a client sends it. */
export function readSkillUpload(bundle: unknown): UploadReading {
  const reading = skillBundleBodySchema.safeParse(bundle);
  if (reading.success) return { ok: true, skill: reading.data };
  // A `references` list over the limit is answered alone, with the limit attached; what else the
  // parse found is then left out.
  const tooMany = reading.error.issues.some(({ code, path }) => code === 'too_big' && path.join() === 'references');
  if (!tooMany) return { ok: false, rejected: skillBundleRejections(reading.error) };
  const rejection = { field: 'references', reason: 'too_many_references', limit: MAX_SKILL_REFERENCE_COUNT };
  return { ok: false, rejected: [rejection] };
}
