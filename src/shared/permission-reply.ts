import type { SessionRef } from './chat-session.ts';

export interface PermissionReply extends SessionRef {
  readonly permissionID: string;
  readonly response: string;
  /** Tells the model why it was refused. */
  readonly message?: string;
  /** The Blender script that the person saw and approved. */
  readonly approvedScript?: string;
}

export interface QuestionReply extends SessionRef {
  readonly requestID: string;
  /** The chosen options of each question. */
  readonly answers: readonly (readonly string[])[];
}

export interface SavedPermission {
  readonly id: string;
  readonly action: string;
  readonly resource: string;
}
