import type { PermissionQuestion } from '../tools/engine-tool.ts';
import type { PermissionRule } from './permission-rule.ts';

export interface PermissionRequest extends PermissionQuestion {
  readonly id: string;
  readonly sessionID: string;
  readonly tool: { readonly messageID: string; readonly callID: string };
}

/** The call that asks, and the rules that hold for it. */
export interface AskingCall {
  readonly sessionID: string;
  /** What the person allows for good holds in this project. */
  readonly projectID: string;
  readonly directory: string;
  readonly tool: PermissionRequest['tool'];
  readonly rules: readonly PermissionRule[];
  readonly abort: AbortSignal;
}

export type PermissionResponse = 'once' | 'always' | 'reject';

/** A refusal that reaches the model as the outcome of its call. */
export class PermissionRefused extends Error {
  /** With a message of the person's the turn goes on in any case. */
  readonly hasMessage: boolean;

  constructor(message: string, { hasMessage = false } = {}) {
    super(message);
    this.name = 'PermissionRefused';
    this.hasMessage = hasMessage;
  }
}

/** Where calls wait for the person's word. */
export interface PermissionDesk {
  /** Done once the rules or the person allow it; fails with `PermissionRefused`, or with the abort's reason. */
  ask(call: AskingCall, question: PermissionQuestion): Promise<void>;
  pending(directory: string): readonly PermissionRequest[];
  /** False when nobody waits under that id. */
  reply(id: string, response: PermissionResponse, message?: string): boolean;
  saved(projectID: string): readonly { readonly id: string; readonly action: string; readonly resource: string }[];
  forget(savedId: string): boolean;
  /** What waits for a conversation that is gone is refused. */
  drop(sessionID: string): void;
}
