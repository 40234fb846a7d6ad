import { z } from 'zod';
import { descriptionField } from './catalogue-entries.ts';
import { connectorAuthModes } from './connector-states.ts';
import { checkHttpAddress } from './http-address.ts';
import { personalAccessSchema, personalValuesSchema } from './personal-access.ts';
import { scopeRefSchema } from './scopes.ts';

/** How the organisation's server talks to the outside service. */
export const connectorTransports = ['stdio', 'http', 'sse'] as const;
/** With the server's own credentials for everybody, or with each person's own connection. */
/** Only reads data; changes data; deletes or publishes. */
export const connectorToolGroups = ['read', 'write', 'destructive'] as const;
export const toolDecisions = ['allow', 'ask', 'block'] as const;

export type ConnectorToolGroup = (typeof connectorToolGroups)[number];
export type ToolDecision = (typeof toolDecisions)[number];

const transport = z.enum(connectorTransports);
const authMode = z.enum(connectorAuthModes);
const toolGroup = z.enum(connectorToolGroups);
const toolDecision = z.enum(toolDecisions);
const filledText = z.string().min(1);

/** Holds no hyphen: in the engine's tool names the first hyphen ends the slug. */
export const connectorSlugSchema = z.string().regex(/^[a-z][a-z0-9_]{0,31}$/);

export const connectorConfigSchema = z.strictObject({
  url: z.string().superRefine((url, issues) => checkHttpAddress(url, 'url', issues)),
  /** Headers that carry the shared secret. */
  headerNames: z.array(filledText.max(128)).max(16).optional(),
  timeoutMs: z.int().positive().max(120_000).optional(),
});
export type ConnectorConfig = z.infer<typeof connectorConfigSchema>;

/** Null clears the stored value. */
export const connectorOAuthInputSchema = z.object({
  clientId: filledText.nullish(),
  clientSecret: filledText.nullish(),
  scope: filledText.nullish(),
  authorizationEndpoint: z.url().nullish(),
  tokenEndpoint: z.url().nullish(),
});
export type ConnectorOAuthInput = z.infer<typeof connectorOAuthInputSchema>;

export const connectorCreateSchema = z.object({
  name: filledText,
  slug: connectorSlugSchema,
  description: descriptionField,
  transport,
  config: connectorConfigSchema,
  authMode: authMode.default('shared'),
  /** Written, never read back: null removes the stored secret, absent keeps it. */
  secret: filledText.nullish(),
  oauth: connectorOAuthInputSchema.nullish(),
  personalAccess: personalAccessSchema.nullish(),
  enabled: z.boolean().optional(),
  scope: scopeRefSchema,
});
export type ConnectorCreate = z.infer<typeof connectorCreateSchema>;

export const connectorUpdateSchema = connectorCreateSchema.extend({ authMode }).partial();
export type ConnectorUpdate = z.infer<typeof connectorUpdateSchema>;

const grantSubject = z.string().trim().min(1).nullish();

/** Gives a connector, a model or a skill to one recipient; the server refuses a body that doesn't name exactly one. */
export const accessGrantSchema = z.object({ subjectUserId: grantSubject, subjectGroupId: grantSubject });
export type AccessGrant = z.infer<typeof accessGrantSchema>;

/** A person's decision about one tool, or about a whole group. */
export const toolDecisionInputSchema = z.union([
  z.strictObject({ tool: filledText.max(128), decision: toolDecision }),
  z.strictObject({ group: toolGroup, decision: toolDecision }),
]);
export type ToolDecisionInput = z.infer<typeof toolDecisionInputSchema>;

/** An administrator's change of one tool. */
export const toolPatchSchema = z
  .strictObject({
    approved: z.boolean().optional(),
    alwaysAsk: z.boolean().optional(),
    group: toolGroup.optional(),
    /** Fingerprint of the tool's listing that the administrator saw. */
    contentHash: filledText.optional(),
  })
  .superRefine(({ approved, alwaysAsk, group, contentHash }, issues) => {
    const refuse = (message: string) => issues.addIssue({ code: 'custom', message });
    if (approved === undefined && alwaysAsk === undefined && group === undefined) refuse('patch must change something');
    if (approved === true && contentHash === undefined) refuse('approving requires contentHash');
    if (group !== undefined && contentHash === undefined) refuse('choosing a group requires contentHash');
  });
export type ToolPatch = z.infer<typeof toolPatchSchema>;

/** Tries a connector's settings with given personal values before anything is stored. */
export const personalAccessTrialSchema = z.strictObject({
  transport,
  config: connectorConfigSchema,
  personalAccess: personalAccessSchema,
  values: personalValuesSchema,
});
export type PersonalAccessTrial = z.infer<typeof personalAccessTrialSchema>;

/** Argument that limits the connector gateway's tool search to tools that only read. */
export const READ_ONLY_SEARCH_ARGUMENT = 'readOnly';
