import { z } from 'zod';
import { describeStringDefect } from './canonical-json.ts';
import {
  addSkillBundleBodyIssues,
  copyReference,
  MAX_SKILL_DESCRIPTION_LENGTH,
  refuseBundle,
  type SkillBundleRefusal,
  skillNameSchema,
  skillReferencesSchema,
} from './skill-bundle.ts';
import { readYaml } from './strict-yaml.ts';

export const FRONT_MATTER_FENCE = /^---[ \t]*$/;
const TOP_LEVEL_KEY = /^([A-Za-z0-9_-]+):[ \t]*(.*)$/s;
const BLOCK_INDICATOR = /^[|>][+-]?\d*$/;
const BLOCK_SCALAR_DESCRIPTION = /^description:[ \t]*[|>][+-]?\d*[ \t]*$/;

/** Where the front matter stands in a `SKILL.md`. */
export interface LocatedFrontMatter {
  bom: string;
  /** The whole file without its byte-order mark; a carriage return stays at the end of its line. */
  lines: string[];
  /** Index of the closing fence. */
  closing: number;
  crlf: boolean;
}

const withoutReturn = (line: string) => (line.endsWith('\r') ? line.slice(0, -1) : line);

export function locateFrontMatter(skillMd: string): LocatedFrontMatter | null {
  const bom = skillMd.startsWith('\uFEFF') ? '\uFEFF' : '';
  const lines = skillMd.slice(bom.length).split('\n');
  const isFence = (line: string) => FRONT_MATTER_FENCE.test(withoutReturn(line));
  const closing = lines.findIndex((line, index) => index > 0 && isFence(line));
  if (closing === -1 || !isFence(lines[0]!)) return null;
  return { bom, lines, closing, crlf: lines[0]!.endsWith('\r') };
}

function innerLines({ lines, closing }: LocatedFrontMatter): string[] {
  return lines.slice(1, closing).map(withoutReturn);
}

function rebuildFrontMatter({ bom, lines, closing, crlf }: LocatedFrontMatter, inner: readonly string[]): string {
  const rebuilt = crlf ? inner.map((line) => `${line}\r`) : inner;
  return bom + [lines[0], ...rebuilt, ...lines.slice(closing)].join('\n');
}

/** The text that a person meant by a value, also where YAML reads something else. */
export function unquoteScalar(raw: string): string {
  const value = raw.trim();
  if (value.startsWith('"')) {
    try {
      return JSON.parse(value);
    } catch {
      return value.slice(1, value.length > 1 && value.endsWith('"') ? -1 : undefined);
    }
  }
  if (value.length > 1 && value.startsWith("'") && value.endsWith("'")) return value.slice(1, -1).replaceAll("''", "'");
  return BLOCK_INDICATOR.test(value) ? '' : value;
}

/** Reads the front matter line by line, as a person means it; null when there is none. */
export function parseFrontMatter(skillMd: string): Map<string, string> | null {
  const block = locateFrontMatter(skillMd);
  if (block === null) return null;
  const fields = new Map<string, string>();
  for (const line of innerLines(block)) {
    const [, key, raw] = TOP_LEVEL_KEY.exec(line) ?? [];
    if (key !== undefined) fields.set(key, unquoteScalar(raw!));
  }
  return fields;
}

export function frontMatterDeclaresBlockDescription(skillMd: string): boolean {
  const block = locateFrontMatter(skillMd);
  return block !== null && innerLines(block).some((line) => BLOCK_SCALAR_DESCRIPTION.test(line));
}

export interface FrontMatterIssue {
  field: 'skillMd' | 'skillMd.name' | 'skillMd.description';
  reason: string;
  /** Line of `SKILL.md`; the opening fence is line 1. */
  line?: number;
}

/** The first thing for which the engine would not read the front matter, or null. */
export function skillFrontMatterYamlIssue(skillMd: string): FrontMatterIssue | null {
  const block = locateFrontMatter(skillMd);
  if (block === null) return null;
  const inner = innerLines(block);
  const reading = readYaml(inner.join('\n'));
  if (!reading.ok) {
    const line = reading.line + 1;
    if (reading.code === 'DUPLICATE_KEY') return { field: 'skillMd', reason: 'front_matter_duplicate_key', line };
    const description = inner.findIndex((text) => text.startsWith('description:'));
    if (description !== -1 && !readYaml(inner[description]!).ok) {
      return { field: 'skillMd.description', reason: 'description_needs_quotes', line: description + 2 };
    }
    return { field: 'skillMd', reason: 'front_matter_not_yaml', line };
  }
  if (reading.value === null) return null;
  if (!(reading.value instanceof Map)) return { field: 'skillMd', reason: 'front_matter_not_yaml', line: 2 };
  const isText = (key: string) => typeof (readField(reading.value, key) ?? '') === 'string';
  if (!isText('name')) return { field: 'skillMd.name', reason: 'name_not_text' };
  if (!isText('description')) return { field: 'skillMd.description', reason: 'description_not_text' };
  return null;
}

/**
 * The `SKILL.md` with a front matter that the engine reads: unchanged where it is sound, else repaired; null when
 * it can't be. `onDropped` is told which keys a repair had to leave out. The text below stays as it is.
 */
export function normalizeSkillFrontMatter(
  skillMd: string,
  onDropped: (keys: string[]) => void = () => {},
): string | null {
  const block = locateFrontMatter(skillMd);
  const fields = parseFrontMatter(skillMd);
  if (block === null || fields === null) return null;
  if (skillFrontMatterYamlIssue(skillMd) === null) return skillMd;

  const repaired = rebuildFrontMatter(block, repairLines(innerLines(block)));
  if (skillFrontMatterYamlIssue(repaired) === null) return repaired;

  const name = fields.get('name');
  if (name === undefined) return null;
  onDropped([...fields.keys()].filter((key) => key !== 'name' && key !== 'description'));
  const description = fields.get('description')?.trim() ?? '';
  const minimal = rebuildFrontMatter(block, [
    `name: ${JSON.stringify(name)}`,
    `description: ${JSON.stringify(description)}`,
  ]);
  return skillFrontMatterYamlIssue(minimal) === null ? minimal : null;
}

/** Keeps the last line of each key, with the lines that continue it, and quotes the values that YAML misreads. */
function repairLines(inner: readonly string[]): string[] {
  const keyOf = (line: string) => TOP_LEVEL_KEY.exec(line)?.[1];
  const lastLines = new Map(inner.map((line, index) => [keyOf(line), index]));
  const repaired: string[] = [];
  let dropping = false;
  for (const [index, line] of inner.entries()) {
    const key = keyOf(line);
    if (key !== undefined) dropping = lastLines.get(key) !== index;
    if (!dropping) repaired.push(key === undefined ? line : repairKeyLine(line));
  }
  return repaired;
}

function repairKeyLine(line: string): string {
  const [, key, raw] = TOP_LEVEL_KEY.exec(line)!;
  const value = raw!.trim();
  if (value === '' || BLOCK_INDICATOR.test(value)) return line;
  const isText = key === 'name' || key === 'description';
  const reading = readYaml(line);
  if (reading.ok && (!isText || typeof readField(reading.value, key) === 'string')) return line;
  return `${key}: ${JSON.stringify(isText ? unquoteScalar(value).trim() : value)}`;
}

function readField(fields: unknown, key: string): unknown {
  return fields instanceof Map ? fields.get(key) : undefined;
}

/** What an upload must say about itself, in a form that the engine reads. */
export function addSkillFrontMatterIssues(skillMd: string, issues: z.RefinementCtx): void {
  const fields = parseFrontMatter(skillMd);
  if (fields === null) {
    const message = 'SKILL.md is missing a terminated YAML front-matter block';
    refuseBundle(issues, ['skillMd'], { reason: 'no_front_matter', message });
    return;
  }
  const unreadable = skillFrontMatterYamlIssue(skillMd);
  if (unreadable !== null) {
    const { field, ...params } = unreadable;
    const message = 'SKILL.md front-matter is not YAML the engine can read';
    refuseBundle(issues, field.split('.'), { ...params, message });
    return;
  }
  if (!skillNameSchema.safeParse(fields.get('name')).success) {
    const message = "front-matter 'name' must be a lowercase slug (a-z, 0-9, '-' or '_')";
    refuseBundle(issues, ['skillMd', 'name'], { reason: 'name_not_slug', message });
  }
  const refusal = descriptionRefusal(fields.get('description')?.trim() ?? '', skillMd);
  if (refusal !== null) refuseBundle(issues, ['skillMd', 'description'], refusal);
}

function descriptionRefusal(description: string, skillMd: string): SkillBundleRefusal | null {
  if (description === '') {
    return frontMatterDeclaresBlockDescription(skillMd)
      ? {
          reason: 'description_block_scalar',
          message: "front-matter 'description' must be a single-line scalar, not a block",
        }
      : { reason: 'description_missing', message: "front-matter 'description' is required" };
  }
  if (description.length > MAX_SKILL_DESCRIPTION_LENGTH) {
    return {
      reason: 'description_too_long',
      message: `front-matter 'description' exceeds ${MAX_SKILL_DESCRIPTION_LENGTH} characters`,
      limit: MAX_SKILL_DESCRIPTION_LENGTH,
    };
  }
  if (describeStringDefect(description) !== null) {
    return {
      reason: 'description_unstorable',
      message: "front-matter 'description' contains characters the storage layer cannot represent",
    };
  }
  return null;
}

/** The files from which a client makes a skill; read, it also has the name and description that they declare. */
export const skillBundleBodySchema = z
  .object({ skillMd: z.string(), references: skillReferencesSchema })
  .superRefine((bundle, issues) => {
    addSkillBundleBodyIssues(bundle, issues);
    if (bundle.skillMd !== '') addSkillFrontMatterIssues(bundle.skillMd, issues);
  })
  .transform(({ skillMd, references }) => {
    const fields = parseFrontMatter(skillMd);
    return {
      name: fields?.get('name') ?? '',
      description: fields?.get('description')?.trim() ?? '',
      skillMd,
      references: references.map(copyReference),
    };
  });
export type SkillBundleBody = z.input<typeof skillBundleBodySchema>;
export type UploadedSkill = z.output<typeof skillBundleBodySchema>;
