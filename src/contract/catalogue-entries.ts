import { z } from 'zod';
import { storableText } from './fields.ts';
import { scopeRefSchema } from './scopes.ts';

const someText = z.string().min(1);

export const descriptionField = someText.nullish();

/** Id of the skill folder that holds the entry; null takes it out of its folder. */
export const folderField = someText.nullable().optional();

export const textEntryCreateSchema = z.object({
  name: someText,
  description: descriptionField,
  content: someText,
  enabled: z.boolean().optional(),
  scope: scopeRefSchema,
});
export type TextEntryCreate = z.infer<typeof textEntryCreateSchema>;

export const textEntryUpdateSchema = textEntryCreateSchema.partial();
export type TextEntryUpdate = z.infer<typeof textEntryUpdateSchema>;

/** What the catalogue says of a skill; its text travels as a bundle. */
export const skillEntryCreateSchema = z.object({
  name: someText,
  description: descriptionField,
  enabled: z.boolean().optional(),
  folderId: folderField,
  scope: scopeRefSchema,
});
export type SkillEntryCreate = z.infer<typeof skillEntryCreateSchema>;

export const skillEntryUpdateSchema = skillEntryCreateSchema.partial();
export type SkillEntryUpdate = z.infer<typeof skillEntryUpdateSchema>;

export const skillFolderNameSchema = storableText(z.string().trim().min(1).max(200));

export const skillFolderCreateSchema = z.object({ name: skillFolderNameSchema, scope: scopeRefSchema.optional() });
export type SkillFolderCreate = z.infer<typeof skillFolderCreateSchema>;

export const skillFolderRenameSchema = z.object({ name: skillFolderNameSchema });
export type SkillFolderRename = z.infer<typeof skillFolderRenameSchema>;

/** Ids of the skills that the person turned off: two of one name are switched apart. */
export const skillPreferencesSchema = z.object({ disabled: z.array(z.string().trim().min(1)).max(1000) });
export type SkillPreferences = z.infer<typeof skillPreferencesSchema>;
