/*
 * Validates presets and the bodies that create, change and order them, and finds the skills that
 * their prompts mention. Trimming, completing site addresses and filling in defaults happen inside
 * the schemas, so callers should keep the parsed output, not the input. One document schema serves
 * listing, creating and updating. A list is read entry by entry and skips what fails, while a
 * create or update body fails as a whole.
 */
import { z } from 'zod';
import { connectorSlugSchema } from './connectors.ts';
import { distinctIds, opencodeIdSchema, storableText } from './fields.ts';
import { checkHttpAddress } from './http-address.ts';
import { scopeRefSchema } from './scopes.ts';
import { SKILL_NAME, skillNameSchema } from './skill-bundle.ts';

/** Lengths count UTF-16 code units. */
export const PRESET_LIMITS = {
  title: 60,
  heroTitle: 120,
  heroSubtitle: 240,
  sites: 8,
  siteUrl: 2048,
  skills: 32,
  connectors: 16,
  groups: 8,
  groupTitle: 60,
  jtbd: 1000,
  promptsPerGroup: 6,
  promptTitle: 60,
  promptMessage: 2000,
  icon: 64,
} as const;

// A colon before a digit ends a host name, not a scheme: "intranet:8080".
const SITE_SCHEME = /^[a-z][a-z0-9+.-]*:(?!\d)/i;

/** The site as a person means it: a bare host name is reached by https. */
export function normalizePresetSite(text: string): string {
  const site = text.trim();
  return site === '' || SITE_SCHEME.test(site) ? site : `https://${site}`;
}

export function siteAuthority(site: string): string {
  return site.replace(/^[^:]*:\/\//, '').replace(/[/?#].*/s, '');
}

export const presetSiteSchema = storableText(
  z.string().overwrite(normalizePresetSite).max(PRESET_LIMITS.siteUrl),
).superRefine((site, issues) => {
  // Address readers drop line breaks and tabs, and so would open another host than the one shown.
  if (/\s/.test(siteAuthority(site))) {
    issues.addIssue({ code: 'custom', message: 'site must be an absolute http(s) address' });
    // Stops here so that the address check can't add a second issue for the same site.
    return;
  }
  checkHttpAddress(site, 'site', issues);
});

/**
 * Trimming comes first, so text of spaces alone fails and outer spaces don't count towards the
 * maximum.
 */
const presetText = (max: number) => storableText(z.string().trim().min(1).max(max));

/**
 * Lower-case words joined by single hyphens: bar-chart passes, bar_chart and bar--chart don't.
 */
const presetIconSchema = z
  .string()
  .max(PRESET_LIMITS.icon)
  .regex(/^[a-z0-9]+(?:-[a-z0-9]+)*$/);

/**
 * Items are compared after their own schema has cleaned them. A missing list becomes an empty one.
 */
function distinct(item: z.ZodString, max: number, message: string) {
  return z
    .array(item)
    .max(max)
    .refine((items) => new Set(items).size === items.length, { message })
    .default([]);
}

const presetPromptSchema = z.object({
  title: presetText(PRESET_LIMITS.promptTitle),
  message: presetText(PRESET_LIMITS.promptMessage),
});

const presetGroupSchema = z.object({
  icon: presetIconSchema,
  title: presetText(PRESET_LIMITS.groupTitle),
  /** The job that the group serves, for the authors of presets. */
  jtbd: storableText(z.string().trim().max(PRESET_LIMITS.jtbd)).default(''),
  previewAssetId: opencodeIdSchema.nullable().default(null),
  prompts: z.array(presetPromptSchema).min(1).max(PRESET_LIMITS.promptsPerGroup),
});

export const presetDocumentSchema = z.object({
  title: presetText(PRESET_LIMITS.title),
  icon: presetIconSchema,
  hero: z.object({
    title: presetText(PRESET_LIMITS.heroTitle),
    subtitle: presetText(PRESET_LIMITS.heroSubtitle),
  }),
  sites: distinct(presetSiteSchema, PRESET_LIMITS.sites, 'sites must be distinct'),
  skills: distinct(skillNameSchema, PRESET_LIMITS.skills, 'skills must be distinct'),
  connectors: distinct(connectorSlugSchema, PRESET_LIMITS.connectors, 'connectors must be distinct'),
  groups: z.array(presetGroupSchema).min(1).max(PRESET_LIMITS.groups),
});
export type PresetDocument = z.infer<typeof presetDocumentSchema>;

const listedPresetSchema = z.object({ id: z.string().min(1), document: presetDocumentSchema, updatedAt: z.string() });
export type ListedPreset = Readonly<z.infer<typeof listedPresetSchema>>;

/**
 * Entries stay unknown here so that one bad preset can't fail the whole list.
 */
const presetListSchema = z.object({ presets: z.array(z.unknown()) });

/** Those of a person, as far as they can be read. */
export function readPresets(body: unknown): readonly ListedPreset[] {
  // A body of the wrong shape gives an empty list, which the caller can't tell from a person who
  // has no presets.
  const { presets } = presetListSchema.safeParse(body).data ?? { presets: [] };
  // An entry that fails adds nothing, and the others keep their order.
  return presets.flatMap((preset) => listedPresetSchema.safeParse(preset).data ?? []);
}

export const presetCreateBodySchema = z.object({ document: presetDocumentSchema, scope: scopeRefSchema.optional() });
export type PresetCreateBody = z.infer<typeof presetCreateBodySchema>;

/**
 * A document that is sent must be complete. Lists it leaves out come back as [], not as unchanged.
 */
export const presetUpdateBodySchema = z.object({
  document: presetDocumentSchema.optional(),
  enabled: z.boolean().optional(),
  scope: scopeRefSchema.optional(),
});
export type PresetUpdateBody = z.infer<typeof presetUpdateBodySchema>;

export const presetOrderBodySchema = z.object({ ids: distinctIds(500) });
export type PresetOrderBody = z.infer<typeof presetOrderBodySchema>;

/**
 * A mention must start the text or follow a space or an opening bracket or quote, and no letter,
 * digit, underscore or hyphen may come after it: "(/a_1)" counts, "src/offer" doesn't. matchAll
 * needs the g flag and works on a copy, so this shared pattern keeps no position between calls.
 */
const SKILL_MENTION = new RegExp(String.raw`(?<=^|[\s([{"«])/(${SKILL_NAME})(?![\w-])`, 'g');

export interface PresetSkillMention {
  skill: string;
  /** Index of the group, and of the prompt within it. */
  group: number;
  prompt: number;
}

/**
 * Repeated mentions are each listed, in order of group, prompt and place in the text. The skill is
 * the captured name without its slash, and the indexes hold only for the groups passed in.
 */
export function presetSkillMentions({ groups }: Pick<PresetDocument, 'groups'>): PresetSkillMention[] {
  return groups.flatMap(({ prompts }, group) =>
    prompts.flatMap(({ message }, prompt) =>
      Array.from(message.matchAll(SKILL_MENTION), ([, skill]) => ({ skill: skill!, group, prompt })),
    ),
  );
}
