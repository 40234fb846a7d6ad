/*
 * Turns the bytes of a zip archive into uploaded skills, or into one error for the archive as a
 * whole. `unpacked` reads the entries within a size limit, `readSkillArchive` finds the skill
 * folders and shares the other files out among them, and `readSkillUpload` checks each bundle just
 * as it does a single upload. Rejections are gathered across the skills so that the sender sees
 * them together, and even one means that no skill is returned.
 */
import { unzipSync } from 'fflate';
import { describeStringDefect } from '../../../src/contract/canonical-json.ts';
import {
  MAX_SKILL_REFERENCE_COUNT,
  SKILL_REFERENCE_BASE64,
  type SkillBundleRejection,
  type SkillReference,
  skillBundleRejections,
} from '../../../src/contract/skill-bundle.ts';
import { skillBundleBodySchema, type UploadedSkill } from '../../../src/contract/skill-front-matter.ts';
import { strictUtf8 } from '../../../src/contract/utf8.ts';

const MAX_UNPACKED_BYTES = 64 * 1024 * 1024;
const MAX_SKILLS = 100;
/**
 * Matches a whole file name in any letter case: `a/skill.md` does, `a/my-skill.md` does not.
 */
const SKILL_FILE = /(?:^|\/)skill\.md$/i;
/** A folder such as `.git`, and what macOS adds to its archives. */
const HIDDEN = /(?:^|\/)\./;

/** One refused entry of the archive, as the box answers it. */
interface ArchiveRejection extends Pick<SkillBundleRejection, 'limit' | 'file' | 'line'> {
  readonly at: string;
  readonly code: string;
  readonly name?: string;
}

type ArchiveReading =
  | { readonly ok: true; readonly skills: readonly UploadedSkill[] }
  | { readonly ok: false; readonly error: string; readonly details?: object };

/** Every folder of the archive with a SKILL.md is a skill, a folder within another's too. */
export function readSkillArchive(archive: Uint8Array): ArchiveReading {
  const files = unpacked(archive);
  if (!files.ok) return files;
  const paths = Object.keys(files.files);
  if (paths.length === 0) return { ok: false, error: 'empty_archive' };
  const skillFiles = paths.filter((path) => SKILL_FILE.test(path));
  if (skillFiles.length === 0) return { ok: false, error: 'no_skills_in_archive' };
  if (skillFiles.length > MAX_SKILLS) return { ok: false, error: 'too_many_skills', details: { limit: MAX_SKILLS } };

  const roots = new Map<string, string>();
  const rejected: ArchiveRejection[] = [];
  for (const path of skillFiles) {
    // As letter case is ignored, one folder can hold both `SKILL.md` and `skill.md`. The first
    // stands for the folder and the later one is rejected with the first's path.
    const other = roots.get(folderOf(path));
    if (other === undefined) roots.set(folderOf(path), path);
    else rejected.push({ at: path, code: 'skill_file_ambiguous', file: other });
  }
  // Of the roots that begin a path, the longest is the nearest folder. With `s/a/` and
  // `s/a/nested/`, the file `s/a/nested/x.txt` goes to the second, though both match.
  const deepestFirst = [...roots.keys()].sort((a, b) => b.length - a.length);
  const rootOf = (path: string) => deepestFirst.find((root) => path.startsWith(root));

  const skills = new Map<string, { readonly skill: UploadedSkill; readonly at: string }>();
  for (const [root, at] of roots) {
    // Paths become relative to the skill's folder. A file under no root, such as a README beside
    // the skill folders, belongs to no skill and is passed over.
    const references = paths
      .filter((path) => path !== at && rootOf(path) === root)
      .map((path) => referenceOf(path.slice(root.length), files.files[path]!));
    // A leading byte order mark is dropped, so that the text begins with its front matter.
    const skillMd = textOf(files.files[at]!)?.replace(/^\uFEFF/, '');
    if (skillMd === undefined) {
      rejected.push({ at, code: 'skill_not_utf8' });
      continue;
    }
    const reading = readSkillUpload({ skillMd, references });
    if (!reading.ok) {
      // The archive's answer calls the reason `code` and names the file in `at`; `field` is left
      // out, and the remaining details pass through.
      rejected.push(...reading.rejected.map(({ reason, field: _, ...detail }) => ({ at, code: reason, ...detail })));
      continue;
    }
    const { name } = reading.skill;
    // Saving goes by name, so a second skill of that name would replace the first within one
    // import.
    const twin = skills.get(name);
    if (twin) rejected.push({ at, code: 'skill_name_duplicate', name, file: twin.at });
    else skills.set(name, { skill: reading.skill, at });
  }
  if (rejected.length > 0) return { ok: false, error: 'invalid_archive', details: { rejected } };
  return { ok: true, skills: Array.from(skills.values(), ({ skill }) => skill) };
}

type Unpacked =
  | { readonly ok: true; readonly files: Readonly<Record<string, Uint8Array>> }
  | { readonly ok: false; readonly error: string };

function unpacked(archive: Uint8Array): Unpacked {
  let size = 0;
  try {
    const files = unzipSync(archive, {
      // Names that are not valid UTF-8 are read as code page 866, a DOS encoding for Cyrillic.
      filenameDecoder: (name) => textOf(name) ?? new TextDecoder('ibm866').decode(name),
      filter({ name, originalSize }) {
        if (name.endsWith('/') || HIDDEN.test(name)) return false;
        // Sizes are added up before an entry is unpacked. After 40 MiB, an entry of 30 MiB brings
        // the sum to 70, over the 64 allowed: it is skipped, as is whatever follows, and the
        // archive is refused below.
        size += originalSize;
        return size <= MAX_UNPACKED_BYTES;
      },
    });
    return size > MAX_UNPACKED_BYTES ? { ok: false, error: 'archive_too_large' } : { ok: true, files };
  } catch {
    return { ok: false, error: 'not_an_archive' };
  }
}

/**
 * Keeps the closing slash, so that `a/` is no prefix of `ab/x`. A file at the top has the folder
 * `''`, which every path starts with.
 */
const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/') + 1);

function textOf(bytes: Uint8Array): string | undefined {
  try {
    return strictUtf8.decode(bytes);
  } catch {
    return undefined;
  }
}

/**
 * Content stays text only if it decodes strictly and has no string defect; otherwise the original
 * bytes travel as base64 and `encoding` says so.
 */
function referenceOf(path: string, bytes: Uint8Array): SkillReference {
  const text = textOf(bytes);
  if (text !== undefined && describeStringDefect(text) === null) return { path, content: text };
  return { path, content: Buffer.from(bytes).toString('base64'), encoding: SKILL_REFERENCE_BASE64 };
}

type UploadReading =
  | { readonly ok: true; readonly skill: UploadedSkill }
  | { readonly ok: false; readonly rejected: readonly SkillBundleRejection[] };

/** A skill as a client sends it. */
export function readSkillUpload(bundle: unknown): UploadReading {
  const reading = skillBundleBodySchema.safeParse(bundle);
  if (reading.success) return { ok: true, skill: reading.data };
  const tooMany = reading.error.issues.some(({ code, path }) => code === 'too_big' && path.join() === 'references');
  if (!tooMany) return { ok: false, rejected: skillBundleRejections(reading.error) };
  const rejection = { field: 'references', reason: 'too_many_references', limit: MAX_SKILL_REFERENCE_COUNT };
  return { ok: false, rejected: [rejection] };
}
