import { z } from 'zod';

const MAX_NAME_LENGTH = 512;

export const countSchema = z.number().min(0);
const namedTokensSchema = z.object({
  name: z.string().transform((name) => name.slice(0, MAX_NAME_LENGTH)),
  tokens: countSchema,
});

/** What filled one request to the model, in estimated tokens. */
export const contextSnapshotSchema = z.object({
  systemTools: countSchema,
  rules: countSchema,
  connectorInstructions: countSchema,
  messages: countSchema,
  skills: z.array(namedTokensSchema),
  files: z.array(namedTokensSchema),
  /** Missing in older files. */
  foundBySearch: countSchema.default(0),
});
export type ContextSnapshot = z.infer<typeof contextSnapshotSchema>;
