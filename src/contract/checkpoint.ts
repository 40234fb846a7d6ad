/*
 * Defines the envelope in which a chat travels to the server and the answers that come back.
 * Strict schemas first check the device, files, thread, messages and parts one by one, with engine
 * records passed through whole; then checkCheckpointEnvelope looks across the lists for repeated
 * ids, skills and part ordinals. That second step relies on every record having its ids, so a
 * record without them stops the parse before it. Answer schemas are plain objects, which drop
 * unknown members where the envelope refuses them.
 */
import { z } from 'zod';
import { checkRawJson, sha256Hex } from './canonical-json.ts';
import { countSchema, firstDuplicate, labelField, MAX_ID_LENGTH, opencodeIdSchema, wholeNumber } from './fields.ts';
import type { JsonObject } from './json-object.ts';
import { PRESET_LIMITS, presetSiteSchema } from './presets.ts';

/**
 * The limit is inclusive: 64 skills on a message pass and 65 are refused.
 */
export const MAX_MESSAGE_SKILLS = 64;

/** Status by which the server says that the chat was deleted there. */
export const CHECKPOINT_THREAD_DELETED_STATUS = 410;

export const devicePlatforms = ['darwin', 'win32', 'linux'] as const;
/** Where the turns of a chat run. */
export const executionTargets = ['local', 'server-sandbox', 'remote-desktop'] as const;
/**
 * Narrower than executionTargets: a chat that runs in server-sandbox or remote-desktop is refused
 * as a checkpoint.
 */
export const checkpointExecutionTargets = ['local'] as const;
export const toolKinds = ['builtin', 'mcp', 'skill', 'subagent'] as const;
export const storageBackends = ['local'] as const;
export const threadOutcomes = ['upserted', 'tombstoned'] as const;

/** An engine record kept verbatim, with the ids by which the server files it. */
export function rawIdentifiedBy<const Key extends string>(keys: readonly Key[]) {
  // Without a check of its own, z.custom lets any value through and the type is a mere claim; the
  // refinement below is what makes it hold. The value isn't rebuilt, so unknown members of the
  // record survive.
  return z.custom<JsonObject & Record<Key, string>>().superRefine((raw: unknown, issues) => {
    // Runs before the ids are looked at, so a complaint about the record as a whole precedes those
    // about its ids.
    checkRawJson(raw, issues);
    for (const key of keys) {
      // Optional chaining keeps a null or absent record from throwing here; it then fails for
      // every key instead.
      if (opencodeIdSchema.safeParse((raw as JsonObject | null | undefined)?.[key]).success) continue;
      const message = `raw.${key} must be a non-empty id of at most ${MAX_ID_LENGTH} characters`;
      // A custom issue normally lets later refinements run. With continue set to false the
      // envelope's own check is skipped, which would otherwise read raw.id from a record that may
      // be null.
      issues.addIssue({ code: 'custom', path: [key], message, continue: false });
    }
  });
}

export const checkpointDeviceSchema = z.strictObject({
  id: opencodeIdSchema,
  platform: z.enum(devicePlatforms),
  name: labelField.optional(),
});
export type CheckpointDevice = z.infer<typeof checkpointDeviceSchema>;

/**
 * The id of a file is the SHA-256 digest in hex, so a file listed twice shows up as a repeated id.
 */
export const checkpointFileSchema = z.strictObject({
  id: sha256Hex,
  mime: labelField,
  size_bytes: countSchema.optional(),
  storage_backend: z.enum(storageBackends),
});
export type CheckpointFile = z.infer<typeof checkpointFileSchema>;

/**
 * Strict around the record but not within it: an unknown member beside raw is refused, while one
 * inside raw is kept.
 */
export const checkpointThreadSchema = z.strictObject({
  raw: rawIdentifiedBy(['id']),
  origin_device_id: opencodeIdSchema,
  parent_thread_id: opencodeIdSchema.optional(),
  forked_from_thread_id: opencodeIdSchema.optional(),
  forked_from_message_id: opencodeIdSchema.optional(),
  execution_target: z.enum(checkpointExecutionTargets),
  preset_id: opencodeIdSchema.optional(),
  preset_sites: z.array(presetSiteSchema).max(PRESET_LIMITS.sites).optional(),
  removed: z.boolean().optional(),
});
export type CheckpointThread = z.infer<typeof checkpointThreadSchema>;

export const checkpointMessageSchema = z.strictObject({
  raw: rawIdentifiedBy(['id']),
  /** The skills that the message's parts called. */
  message_skills: z.array(opencodeIdSchema).max(MAX_MESSAGE_SKILLS),
  removed: z.boolean().optional(),
});
export type CheckpointMessage = z.infer<typeof checkpointMessageSchema>;

/**
 * A part names its message through raw.messageID, which is why that id is demanded along with its
 * own.
 */
export const checkpointPartSchema = z.strictObject({
  raw: rawIdentifiedBy(['id', 'messageID']),
  tool_kind: z.enum(toolKinds).optional(),
  file_sha256: sha256Hex.optional(),
  /** Place within the message; without it, the parts stand as they are listed. */
  ordinal: countSchema.optional(),
  removed: z.boolean().optional(),
});
export type CheckpointPart = z.infer<typeof checkpointPartSchema>;

/**
 * Kept apart from the refined schema so that the envelope's type can be inferred from it; the
 * refinement takes that type as its parameter, and inferring from the refined constant would make
 * the two depend on each other.
 */
const envelopeMembers = z.strictObject({
  device: checkpointDeviceSchema,
  files: z.array(checkpointFileSchema),
  thread: checkpointThreadSchema,
  messages: z.array(checkpointMessageSchema),
  parts: z.array(checkpointPartSchema),
});

/** One chat, or a share of it, on its way to the server. */
export const CheckpointEnvelope = envelopeMembers.superRefine(checkCheckpointEnvelope);
export type CheckpointEnvelope = z.infer<typeof envelopeMembers>;

/**
 * What one message's parts say of their places, gathered before any of them is judged.
 */
interface OrdinalTally {
  /**
   * Counts all parts of the message, with or without an ordinal.
   */
  parts: number;
  /**
   * Ordinals in the order of the parts, repeats included.
   */
  explicit: number[];
}

/**
 * Adds an issue for each broken rule instead of stopping at the first, in a fixed order: files,
 * messages, parts, skills, ordinals. A part whose message isn't in the envelope is no error, as an
 * envelope may hold a share of a chat.
 */
export function checkCheckpointEnvelope(envelope: CheckpointEnvelope, issues: z.RefinementCtx): void {
  const { files, messages, parts } = envelope;
  const refuse = (path: (string | number)[], message: string) => issues.addIssue({ code: 'custom', path, message });
  const refuseDuplicate = (list: 'files' | 'messages' | 'parts', label: string, ids: string[]) => {
    // Names one repeated id per list, however many there are.
    const id = firstDuplicate(ids);
    if (id !== null) refuse([list], `duplicate ${label} "${id}" within one checkpoint`);
  };

  const partIds: string[] = [];
  const tallies = new Map<string, OrdinalTally>();
  // Holds the same tally objects as tallies, so parts counted after a message was entered here
  // still show. Messages whose parts are all positional never get in and need no ordinal check.
  const withOrdinals = new Map<string, OrdinalTally>();
  for (const { raw, ordinal } of parts) {
    partIds.push(raw.id);
    const tally = tallies.get(raw.messageID) ?? { parts: 0, explicit: [] };
    tallies.set(raw.messageID, tally);
    // Must precede the early continue below: a part without an ordinal has to be counted, or a
    // mixture would go unnoticed.
    tally.parts += 1;
    if (ordinal === undefined) continue;
    tally.explicit.push(ordinal);
    withOrdinals.set(raw.messageID, tally);
  }

  refuseDuplicate(
    'files',
    'file id',
    files.map(({ id }) => id),
  );
  refuseDuplicate(
    'messages',
    'message id',
    messages.map(({ raw }) => raw.id),
  );
  refuseDuplicate('parts', 'part id', partIds);

  for (const [index, { message_skills }] of messages.entries()) {
    // Skills are compared within one message; two messages may name the same skill.
    const skill = firstDuplicate(message_skills);
    if (skill !== null) {
      refuse(['messages', index, 'message_skills'], `duplicate skill ref "${skill}" on one message`);
    }
  }

  for (const [messageId, tally] of withOrdinals) {
    // Fewer ordinals than parts means that some part has none. With one part at ordinal 1 and one
    // without, explicit holds 1 entry against 2 parts, and the message is refused.
    if (tally.explicit.length < tally.parts) {
      refuse(['parts'], `message "${messageId}" mixes explicit and positional part ordinals in one checkpoint`);
      // A mixture is reported alone, even if its explicit ordinals repeat as well.
      continue;
    }
    const ordinal = firstDuplicate(tally.explicit);
    // Compared with null because 0 is a valid ordinal and a repeated 0 must be refused too. Gaps
    // are allowed: 0, 9, 5 passes, while 0, 5, 5 is refused for 5.
    if (ordinal !== null) {
      refuse(['parts'], `duplicate part ordinal ${ordinal} for message "${messageId}" within one checkpoint`);
    }
  }
}

export const checkpointAppliedSchema = z.object({
  thread: z.enum(threadOutcomes),
  files_upserted: countSchema,
  messages_upserted: countSchema,
  messages_tombstoned: countSchema,
  parts_upserted: countSchema,
  parts_tombstoned: countSchema,
  message_skills_linked: countSchema,
});
export type CheckpointApplied = z.infer<typeof checkpointAppliedSchema>;

/** By which the application sees whether the server's copy of a chat is behind. */
export const threadWatermarkSchema = z.object({
  updated_ms: wholeNumber,
  message_count: countSchema,
  part_count: countSchema,
});
export type ThreadWatermark = z.infer<typeof threadWatermarkSchema>;

export const checkpointAnswerSchema = z.object({
  thread_id: opencodeIdSchema,
  applied: checkpointAppliedSchema,
  watermark: threadWatermarkSchema,
});
export type CheckpointAnswer = z.infer<typeof checkpointAnswerSchema>;

/**
 * Flat, with thread_id beside the counts, whereas the answer to a checkpoint nests the watermark
 * in a member of its own.
 */
export const watermarkEntrySchema = threadWatermarkSchema.extend({ thread_id: opencodeIdSchema });
export type WatermarkEntry = z.infer<typeof watermarkEntrySchema>;

export const watermarksViewSchema = z.array(watermarkEntrySchema);
export type WatermarksView = z.infer<typeof watermarksViewSchema>;

export const contentDigestSchema = z.object({ id: opencodeIdSchema, content_hash: sha256Hex });
export type ContentDigest = z.infer<typeof contentDigestSchema>;

/** What the server holds of one chat. */
export const threadManifestSchema = z.object({
  thread_rev: wholeNumber,
  messages: z.array(contentDigestSchema),
  parts: z.array(contentDigestSchema),
  /** Ids deleted from the chat. */
  tombstones: z.array(opencodeIdSchema),
});
export type ThreadManifest = z.infer<typeof threadManifestSchema>;
