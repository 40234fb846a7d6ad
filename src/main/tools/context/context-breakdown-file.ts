import { z } from 'zod';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

const FORMAT_VERSION = 1;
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

const entrySchema = z.object({
  /** What is shown. */
  snapshot: contextSnapshotSchema.nullable(),
  /** Measured after the chat was summarised; shown once the next answer is there. */
  afterCompaction: contextSnapshotSchema.nullable(),
  /** Size of the newest answer since the snapshot. */
  answerTokens: countSchema,
  /** Size of the summary until the next answer. */
  summaryTokens: countSchema.nullable(),
});
export type ContextBreakdownEntry = z.infer<typeof entrySchema>;

const pairSchema = z.tuple([z.string(), entrySchema]);
const fileSchema = z.object({ version: z.literal(FORMAT_VERSION), sessions: z.array(z.unknown()) });

/** The entries by chat, the one written longest ago first. Never fails: what can't be read is kept beside its place. */
export function readContextBreakdowns(file: string, logger?: Logger): ReadonlyMap<string, ContextBreakdownEntry> {
  const stored = readStoredJson(file, fileSchema, (how) => {
    const trouble = how === 'unopened' ? 'could not be opened' : 'is unreadable';
    logger?.warn(`Context breakdowns file ${trouble}, starting empty`);
  });
  const pairs = stored?.sessions.map((pair) => pairSchema.safeParse(pair).data) ?? [];
  return new Map(pairs.filter((pair) => pair !== undefined));
}

/** Encodes each entry once, since every model step of every chat leads to another writing of the file. */
const encodedPairs = new WeakMap<ContextBreakdownEntry, string>();

export function encodePair(sessionID: string, entry: ContextBreakdownEntry): string {
  const encoded = encodedPairs.get(entry) ?? JSON.stringify([sessionID, entry]);
  encodedPairs.set(entry, encoded);
  return encoded;
}

export function encodeFile(pairs: readonly string[]): string {
  return `{"version":${FORMAT_VERSION},"sessions":[${pairs.join()}]}`;
}
