import type { PermissionRule } from '../permissions/permission-rule.ts';

/** One conversation, as the engine's API shows it. */
export interface Session {
  readonly id: string;
  /** The conversation that began this one as a subtask. */
  readonly parentID?: string;
  /** What holds for this conversation on top of the configuration; a later rule beats an earlier one. */
  readonly permission?: readonly PermissionRule[];
  readonly projectID: string;
  readonly directory: string;
  readonly title: string;
  readonly version: string;
  readonly metadata: Readonly<Record<string, unknown>>;
  readonly time: { readonly created: number; readonly updated: number };
}

export interface UserMessage {
  readonly id: string;
  readonly sessionID: string;
  readonly role: 'user';
  readonly time: { readonly created: number };
  readonly model: { readonly providerID: string; readonly modelID: string };
}

export interface AssistantMessage {
  readonly id: string;
  readonly sessionID: string;
  readonly role: 'assistant';
  /** The person's message that this one answers. */
  readonly parentID: string;
  readonly providerID: string;
  readonly modelID: string;
  readonly time: { readonly created: number; readonly completed?: number };
  readonly tokens: {
    readonly input: number;
    readonly output: number;
    readonly reasoning: number;
    readonly cache: { readonly read: number; readonly write: number };
  };
  readonly error?: { readonly name: string; readonly data: { readonly message: string } };
}

export type Message = UserMessage | AssistantMessage;

interface PartPlace {
  readonly id: string;
  readonly sessionID: string;
  readonly messageID: string;
}

export type PartContent =
  | {
      readonly type: 'text';
      readonly text: string;
      readonly synthetic?: boolean;
      readonly metadata?: Readonly<Record<string, unknown>>;
      readonly time?: { readonly start: number; readonly end?: number };
    }
  | { readonly type: 'file'; readonly mime: string; readonly url: string; readonly filename?: string };

export type Part = PartPlace & PartContent;

export interface Entry {
  readonly info: Message;
  readonly parts: readonly Part[];
}

/** What a person wrote in one message. */
export function textOf({ parts }: Entry): string {
  return parts.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n');
}
