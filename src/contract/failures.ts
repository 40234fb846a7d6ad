/*
 * Describes what may be asked about recorded failures and what the answers hold, on three levels:
 * counters by tool, shape and day, marks that point at a step of a thread, and analysed episodes.
 * The name lists at the top feed the enums of the schemas, and the types are inferred from those.
 * Query objects are strict and refuse an unknown key, whereas answer objects drop it, so an added
 * field doesn't break an older reader. The episode detail extends the summary, so a field added to
 * the summary appears in both.
 */
import { z } from 'zod';
import { msTimestamp, pageLimit, wholeNumber } from './fields.ts';

export const REPORT_SIGNAL_KINDS = ['workaround', 'wrong_result', 'no_means', 'unhappy'] as const;

/** Where the cause of a failure may lie, in the order in which it is looked for. */
export const FAILURE_EPISODE_RUNGS = [
  'model',
  'skill',
  'tool_description',
  'endpoint_description',
  'api_parameters',
  'feedback',
] as const;
export type FailureEpisodeRung = (typeof FAILURE_EPISODE_RUNGS)[number];

export const FAILURE_EPISODE_OUTCOMES = ['worked_around', 'not_worked_around', 'gave_up'] as const;
/** How the person took it. */
export const FAILURE_EPISODE_REACTIONS = ['none', 'not_noticed', 'noticed', 'unhappy', 'reverted'] as const;
/** Where the remedy lies. */
export const FAILURE_EPISODE_FIX_KINDS = ['mcp', 'skill', 'tool', 'model', 'unknown'] as const;

export const FAILURE_LIST_MAX_LIMIT = 1000;

/**
 * Shared by the three query schemas: a number or its decimal text from 1 to 1000, so '50' becomes
 * 50 and '1001' is refused.
 */
const limit = pageLimit(FAILURE_LIST_MAX_LIMIT, 200);
/**
 * An empty string is refused rather than read as "no filter"; to ask without a filter, the key has
 * to be left out.
 */
const filterText = z.string().min(1).max(200).optional();
const day = z.iso.date();

export const failureCounterQuerySchema = z.strictObject({
  from: day.optional(),
  to: day.optional(),
  tool: filterText,
  limit,
});

export const failureCounterSchema = z.object({
  tool: z.string(),
  shape: z.string(),
  day,
  clientVersion: z.string(),
  count: wholeNumber.min(1),
  lastSeenMs: msTimestamp,
});
export type FailureCounter = z.infer<typeof failureCounterSchema>;

export const failureCounterListSchema = z.object({ items: z.array(failureCounterSchema) });

export const failureMarkQuerySchema = z.strictObject({ threadId: filterText, limit });

/** Marks the step of a turn at which something failed. */
export const failureEpisodeMarkSchema = z.object({
  partId: z.string(),
  threadId: z.string(),
  messageId: z.string(),
  tool: z.string(),
  shape: z.string(),
  origin: z.enum(['hard', 'soft']),
  clientVersion: z.string(),
  createdAtMs: msTimestamp,
});
export type FailureEpisodeMark = z.infer<typeof failureEpisodeMarkSchema>;

export const failureMarkListSchema = z.object({ items: z.array(failureEpisodeMarkSchema) });

export const failureEpisodeRungSchema = z.object({ verdict: z.enum(['ok', 'suspect', 'unknown']), note: z.string() });

/**
 * `satisfies` makes the compiler demand one key for each name in `FAILURE_EPISODE_RUNGS` and
 * reject others, while the inferred type keeps its exact shape. A new rung therefore has to be
 * added in both places.
 */
export const failureEpisodeRungsSchema = z.object({
  model: failureEpisodeRungSchema,
  skill: failureEpisodeRungSchema,
  tool_description: failureEpisodeRungSchema,
  endpoint_description: failureEpisodeRungSchema,
  api_parameters: failureEpisodeRungSchema,
  feedback: failureEpisodeRungSchema,
} satisfies Record<FailureEpisodeRung, z.ZodType>);

export const failureEpisodeAttemptSchema = z.object({
  n: wholeNumber.min(1),
  tool: z.string(),
  callId: z.string().nullable(),
  input: z.string(),
  response: z.string(),
  truncated: z.boolean(),
});

/** The call that worked in the end. */
export const failureEpisodeWorkedCallSchema = z.object({
  n: wholeNumber.min(1),
  tool: z.string(),
  input: z.string(),
});

/**
 * Unlike in an attempt, `truncated` may be left out here, so a reader has to reckon with
 * undefined.
 */
export const failureEpisodeSignalSchema = z.object({
  kind: z.enum(REPORT_SIGNAL_KINDS),
  phrase: z.string().nullable(),
  truncated: z.boolean().optional(),
});

export const failureEpisodeQuerySchema = z.strictObject({
  threadId: filterText,
  tool: filterText,
  outcome: z.enum(FAILURE_EPISODE_OUTCOMES).optional(),
  limit,
});

/**
 * The nullable fields must still be present: null passes, a missing key doesn't.
 */
export const failureEpisodeSummarySchema = z.object({
  id: z.string(),
  threadId: z.string(),
  turnId: z.string(),
  object: z.string(),
  type: z.string(),
  goal: z.string().nullable(),
  outcome: z.enum(FAILURE_EPISODE_OUTCOMES).nullable(),
  /** The rung that is held to be the cause. */
  mainRung: z.enum(FAILURE_EPISODE_RUNGS).nullable(),
  fixKind: z.enum(FAILURE_EPISODE_FIX_KINDS).nullable(),
  fixTarget: z.string().nullable(),
  whatWorked: z.string().nullable(),
  reaction: z.enum(FAILURE_EPISODE_REACTIONS).nullable(),
  clientVersion: z.string(),
  createdAtMs: msTimestamp,
});
export type FailureEpisodeSummary = z.infer<typeof failureEpisodeSummarySchema>;

export const failureEpisodeListSchema = z.object({ items: z.array(failureEpisodeSummarySchema) });

/**
 * `rungs` is either null or complete, never a partial set; `attempts` may be empty but not null.
 */
export const failureEpisodeDetailSchema = failureEpisodeSummarySchema.extend({
  expected: z.string().nullable(),
  rungs: failureEpisodeRungsSchema.nullable(),
  ask: z.string().nullable(),
  workedCall: failureEpisodeWorkedCallSchema.nullable(),
  attempts: z.array(failureEpisodeAttemptSchema),
  signal: failureEpisodeSignalSchema.nullable(),
  model: z.string().nullable(),
});
export type FailureEpisodeDetail = z.infer<typeof failureEpisodeDetailSchema>;
