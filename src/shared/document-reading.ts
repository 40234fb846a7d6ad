import { z } from 'zod';
import type { FilePreparation } from '../contract/file-preparation.ts';

/** An attached document on its way to the server; `readingId` names the reading to whoever cancels it. */
export interface DocumentRequest {
  readonly dataUrl: string;
  readonly filename: string;
  readonly readingId: string;
}

export interface FilePreparationRequest {
  readonly fileId: string;
  readonly readingId: string;
  /** How long the server may hold the answer back for news. */
  readonly waitMs: number;
}

export interface DocumentText {
  readonly markdown: string;
  readonly truncated: boolean;
  readonly tokensEstimate: number;
  readonly fileId?: string;
  /** The server still works on the file: its text comes later. */
  readonly preparing?: true;
}

/** `refusal` is the sentence for a failure that no waiting mends. */
export type PreparedFile = FilePreparation & { readonly refusal?: string };

export const recordingSchema = z.object({
  dataUrl: z.string(),
  mime: z.string(),
  durationMs: z.number(),
  language: z.string().optional(),
});
export type Recording = Readonly<z.infer<typeof recordingSchema>>;
