import { z } from 'zod';
import { base64ByteLength, base64ToBytes, isCanonicalBase64 } from './base64-text.ts';
import { canonicalize, describeStringDefect, sha256Hex, wireNormalize } from './canonical-json.ts';
import { MAX_ID_LENGTH, storableText } from './fields.ts';
import { utf8ByteLength, utf8Bytes } from './utf8.ts';

export const MAX_SKILL_DESCRIPTION_LENGTH = 8192;
export const MAX_SKILL_REFERENCE_COUNT = 64;
export const MAX_SKILL_REFERENCE_PATH_LENGTH = 256;
/** Of `SKILL.md` as UTF-8, and of each reference as the file it becomes. */
export const MAX_SKILL_FILE_BYTES = 1_048_576;
export const MAX_SKILL_BUNDLE_BYTES = 8_388_608;
export const MAX_SKILL_FILE_BASE64_LENGTH = 4 * Math.ceil(MAX_SKILL_FILE_BYTES / 3);

/** Tells the server what a client understands; sent with each request for skills. */
export const CLIENT_FEATURES_HEADER = 'x-orvanta-client-features';
/** The client takes references that are no text. */
export const SKILL_BINARY_FEATURE = 'skill-binary';

/** Source of the pattern, to be found within other texts too. */
export const SKILL_NAME = '[a-z0-9]+(?:[-_][a-z0-9]+)*';

export const skillNameSchema = storableText(
  z
    .string()
    .min(1)
    .max(MAX_ID_LENGTH)
    .regex(new RegExp(`^${SKILL_NAME}$`)),
);

export const SKILL_REFERENCE_BASE64 = 'base64';

/** A file of the skill's folder beside `SKILL.md`. */
export const skillReferenceSchema = z.object({
  path: z.string(),
  content: z.string(),
  /** Present when `content` stands for bytes that are no text. */
  encoding: z.literal(SKILL_REFERENCE_BASE64).optional(),
});
export type SkillReference = z.infer<typeof skillReferenceSchema>;

/** The two fields that make a skill; its name and description are read from `skillMd`. */
export interface SkillBundleContent {
  skillMd: string;
  references: readonly SkillReference[];
}

export function isBinarySkillReference(reference: SkillReference): boolean {
  return reference.encoding === SKILL_REFERENCE_BASE64;
}

export function copyReference(reference: SkillReference): SkillReference {
  const { path, content } = reference;
  return isBinarySkillReference(reference) ? { path, content, encoding: SKILL_REFERENCE_BASE64 } : { path, content };
}

/** The bytes of the file that a reference becomes. */
export function skillReferenceBytes(reference: SkillReference): Uint8Array<ArrayBuffer> {
  return isBinarySkillReference(reference) ? base64ToBytes(reference.content) : utf8Bytes(reference.content);
}

/** Why a bundle is refused, as the server answers it. */
export interface SkillBundleRejection {
  /** Dotted path of the refused place. */
  field: string;
  reason: string;
  limit?: number;
  /** Path of the reference concerned. */
  file?: string;
  /** Line of `SKILL.md`. */
  line?: number;
}

export type SkillBundleRefusal = Omit<SkillBundleRejection, 'field'> & { message: string };

export function refuseBundle(
  issues: z.RefinementCtx,
  path: (string | number)[],
  { message, ...params }: SkillBundleRefusal,
): void {
  issues.addIssue({ code: 'custom', path, message, params });
}

export function skillBundleRejections({ issues }: z.ZodError): SkillBundleRejection[] {
  return issues.map((issue) => ({
    field: issue.path.join('.'),
    // The other issues are about the shape of the records, not about the skill.
    reason: 'invalid',
    ...(issue.code === 'custom' ? issue.params : {}),
  }));
}

/** The first thing that lets a path leave the skill's folder or mean another file elsewhere, or null. */
export function describeUnsafePath(path: string): string | null {
  if (path.includes('\\')) return "must use '/' as the separator";
  if (path.startsWith('/')) return 'must be relative, not absolute';
  if (/^[A-Za-z]:/.test(path)) return 'must be relative, not drive-rooted';
  if (/[^ -~\u0080-\uffff]/.test(path)) return 'must not contain control characters';
  for (const segment of path.split('/')) {
    if (segment === '') return 'must not contain empty segments';
    if (segment.trim() === '') return 'must not contain whitespace-only segments';
    if (segment === '.') return "must not contain '.' segments";
    if (segment === '..') return "must not escape the bundle with '..'";
  }
  return null;
}

function pathRefusal(path: string, earlierPaths: ReadonlySet<string>): SkillBundleRefusal | null {
  if (path === '') return { reason: 'reference_path_empty', message: 'reference path must not be empty' };
  if (path.length > MAX_SKILL_REFERENCE_PATH_LENGTH) {
    return {
      reason: 'reference_path_too_long',
      message: `reference path exceeds ${MAX_SKILL_REFERENCE_PATH_LENGTH} characters`,
      limit: MAX_SKILL_REFERENCE_PATH_LENGTH,
    };
  }
  if (describeStringDefect(path) !== null) {
    return {
      reason: 'reference_path_unstorable',
      message: 'reference path contains characters the storage layer cannot represent',
    };
  }
  if (path.toLowerCase() === 'skill.md') {
    return { reason: 'reference_path_shadows_skill', message: 'reference path must not shadow SKILL.md' };
  }
  const unsafe = describeUnsafePath(path);
  if (unsafe !== null) return { reason: 'reference_path_unsafe', message: `reference path ${unsafe}` };
  if (earlierPaths.has(path.toLowerCase())) {
    return { reason: 'reference_path_duplicate', message: `duplicate reference path "${path}"` };
  }
  return null;
}

const REFERENCE_TOO_LARGE: SkillBundleRefusal = {
  reason: 'reference_too_large',
  message: `reference exceeds ${MAX_SKILL_FILE_BYTES} bytes`,
  limit: MAX_SKILL_FILE_BYTES,
};

/** What is wrong with a reference's content, and the bytes that it counts for. */
function weighContent(reference: SkillReference): { refusal: SkillBundleRefusal | null; size: number } {
  const { content } = reference;
  let size: number;
  if (isBinarySkillReference(reference)) {
    size = base64ByteLength(content);
    if (content.length > MAX_SKILL_FILE_BASE64_LENGTH) return { refusal: REFERENCE_TOO_LARGE, size };
    if (!isCanonicalBase64(content)) {
      const message = 'reference content is marked base64 but is not canonical base64';
      return { refusal: { reason: 'reference_not_base64', message }, size: content.length };
    }
  } else {
    size = utf8ByteLength(content);
    if (describeStringDefect(content) !== null) {
      const message = 'reference content contains characters the storage layer cannot represent';
      return { refusal: { reason: 'reference_unstorable', message }, size };
    }
  }
  return { refusal: size > MAX_SKILL_FILE_BYTES ? REFERENCE_TOO_LARGE : null, size };
}

/** Gives the bytes that the references, with their paths, count towards the bundle. */
export function addSkillReferenceIssues(references: readonly SkillReference[], issues: z.RefinementCtx): number {
  const paths = new Set<string>();
  let bytes = 0;
  for (const [index, reference] of references.entries()) {
    const { path } = reference;
    const file = path === '' ? {} : { file: path };

    const refusal = pathRefusal(path, paths);
    if (refusal === null) paths.add(path.toLowerCase());
    else refuseBundle(issues, ['references', index, 'path'], { ...refusal, ...file });

    const content = weighContent(reference);
    if (content.refusal !== null) {
      refuseBundle(issues, ['references', index, 'content'], { ...content.refusal, ...file });
    }
    bytes += content.size + utf8ByteLength(path);
  }
  return bytes;
}

export function addSkillBundleBodyIssues({ skillMd, references }: SkillBundleContent, issues: z.RefinementCtx): void {
  if (skillMd === '') {
    refuseBundle(issues, ['skillMd'], { reason: 'empty', message: 'SKILL.md must not be empty' });
  } else if (describeStringDefect(skillMd) !== null) {
    const message = 'SKILL.md contains characters the storage layer cannot represent';
    refuseBundle(issues, ['skillMd'], { reason: 'unstorable', message });
  }
  const skillMdBytes = utf8ByteLength(skillMd);
  if (skillMdBytes > MAX_SKILL_FILE_BYTES) {
    const message = `SKILL.md exceeds ${MAX_SKILL_FILE_BYTES} bytes`;
    refuseBundle(issues, ['skillMd'], { reason: 'file_too_large', message, limit: MAX_SKILL_FILE_BYTES });
  }
  if (skillMdBytes + addSkillReferenceIssues(references, issues) > MAX_SKILL_BUNDLE_BYTES) {
    const message = `bundle exceeds ${MAX_SKILL_BUNDLE_BYTES} bytes`;
    refuseBundle(issues, [], { reason: 'bundle_too_large', message, limit: MAX_SKILL_BUNDLE_BYTES });
  }
}

export const skillReferencesSchema = z.array(skillReferenceSchema).max(MAX_SKILL_REFERENCE_COUNT);

/** A skill as the server gives it out. */
export const skillBundleViewSchema = z
  .object({
    name: skillNameSchema,
    description: storableText(z.string().min(1).max(MAX_SKILL_DESCRIPTION_LENGTH)),
    content_hash: sha256Hex,
    skillMd: z.string(),
    references: skillReferencesSchema,
  })
  .superRefine(addSkillBundleBodyIssues);
export type SkillBundleView = z.infer<typeof skillBundleViewSchema>;

export function skillBundleContentInput({ skillMd, references }: SkillBundleContent): unknown {
  const byPath = (a: SkillReference, b: SkillReference) => (a.path < b.path ? -1 : Number(a.path > b.path));
  return wireNormalize({ references: references.map(copyReference).sort(byPath), skillMd });
}

export function skillBundleCanonicalString(bundle: SkillBundleContent): string {
  return canonicalize(skillBundleContentInput(bundle));
}

/** The fingerprint by which a bundle is recognised; the order of its references doesn't count. */
export async function skillBundleContentHash(bundle: SkillBundleContent): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', utf8Bytes(skillBundleCanonicalString(bundle)));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export async function skillBundleViewHashMatches(view: SkillBundleView): Promise<boolean> {
  return view.content_hash === (await skillBundleContentHash(view));
}
