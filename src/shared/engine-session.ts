import { z } from 'zod';
import { pathSegment } from '../contract/box-requests.ts';
import { type PlantedPreset, plantedPresetSchema } from '../contract/chat-metadata.ts';
import type { ChatResult } from './chat-result.ts';

/** Of the engine's records: it stands in the paths by which they are reached. */
export const engineIdSchema = z.string().refine((id) => {
  try {
    return pathSegment(id) !== '';
  } catch {
    return false;
  }
});

/** Names one engine session: its id and the folder in which the engine keeps it. */
export const sessionRefSchema = z.object({ sessionID: engineIdSchema, directory: z.string() });
export type SessionRef = Readonly<z.infer<typeof sessionRefSchema>>;

/** Whatever isn't a text is no folder. */
const workingDirectorySchema = z.string().nullable().catch(null);

export const newSessionSchema = z.object({
  workingDirectory: workingDirectorySchema,
  temporary: z.boolean().catch(false),
  /** The workplace that the chat is opened from. A chat is worth more than it: one that can't be read is left out. */
  preset: plantedPresetSchema.optional().catch(undefined),
});
export type NewSession = Readonly<z.infer<typeof newSessionSchema>>;

export interface CreatedSession {
  readonly id: string;
  readonly directory: string;
  readonly workingDirectory: string | null;
  /** The real path of `workingDirectory`. */
  readonly resolvedWorkingDirectory: string | null;
  readonly title: string | null;
}

/** A chat that the engine of this device keeps. */
export interface LocalSession {
  readonly id: string;
  readonly title: string | null;
  readonly updatedAt: number | null;
  readonly directory: string | null;
  readonly workingDirectory: string | null;
  readonly resolvedWorkingDirectory: string | null;
  readonly projectID: string | null;
  readonly parentID: string | null;
  /** Made before chats had folders of their own. */
  readonly legacy: boolean;
  /** That the chat was started from. */
  readonly preset?: PlantedPreset;
}

export interface WorkingDirectory {
  readonly workingDirectory: string | null;
  readonly resolvedWorkingDirectory: string | null;
}

export const workingDirectoryChangeSchema = sessionRefSchema.extend({ workingDirectory: workingDirectorySchema });
export type WorkingDirectoryChange = Readonly<z.infer<typeof workingDirectoryChangeSchema>>;

export const sessionForkSchema = workingDirectoryChangeSchema.extend({
  /** The copy ends before this message. */
  messageID: z.string().optional(),
  /** The chat has read pages in its browser. */
  browserRead: z.literal(true).optional().catch(undefined),
});
export type SessionFork = Readonly<z.infer<typeof sessionForkSchema>>;

/** Continues a chat that lives on another device. */
export const threadForkSchema = z.object({
  workingDirectory: workingDirectorySchema,
  parentThreadId: z.string(),
  forkedFromMessageId: z.string(),
});
export type ThreadFork = Readonly<z.infer<typeof threadForkSchema>>;

/** One entry of a session's history, as the engine gives it. */
export interface EngineMessage {
  readonly info: Readonly<Record<string, unknown>>;
  readonly parts: readonly Readonly<Record<string, unknown>>[];
}

/** Asks for the piece of a history that ends before this message, or for its last one. */
export const historyPieceRequestSchema = sessionRefSchema.extend({ before: engineIdSchema.nullable() });
export type HistoryPieceRequest = Readonly<z.infer<typeof historyPieceRequestSchema>>;

export type HistoryPiece = ChatResult<readonly EngineMessage[]> & {
  /** What comes before it, if anything, and about how many questions that has. */
  readonly earlier?: { readonly questions: number };
};

/** Has a conversation summed up, by the model that the person has chosen. */
export const compactionRequestSchema = sessionRefSchema.extend({ modelID: z.string() });
export type CompactionRequest = Readonly<z.infer<typeof compactionRequestSchema>>;

export type CompactionState = 'idle' | 'running' | 'failed';
