import { join } from 'node:path';
import { identifier } from '../conversations/identifier.ts';
import type { EventFeed, PermissionRequest, PermissionResponse } from '../server/event-feed.ts';
import type { PermissionQuestion } from '../tools/engine-tool.ts';
import { actionFor, type PermissionRule } from './permission-rules.ts';
import { createSavedPermissions } from './saved-permissions.ts';
import { createWaitingRoom } from './waiting-room.ts';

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

/** The call that asks, and the rules that hold for it. */
interface AskingCall {
  readonly sessionID: string;
  /** What the person allows for good holds in this project. */
  readonly projectID: string;
  readonly directory: string;
  readonly tool: PermissionRequest['tool'];
  readonly rules: readonly PermissionRule[];
  readonly abort: AbortSignal;
}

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

interface PermissionDeskDeps {
  readonly events: Pick<EventFeed, 'publish'>;
  /** Where lasting permissions are kept. */
  readonly folder: string;
}

interface Reply {
  readonly response: PermissionResponse;
  readonly message: string | undefined;
}

export function createPermissionDesk({ events, folder }: PermissionDeskDeps): PermissionDesk {
  const saved = createSavedPermissions(join(folder, 'saved-permissions.json'));
  const tellReply = (directory: string, { id, sessionID }: PermissionRequest, reply: PermissionResponse) =>
    events.publish(directory, 'permission.replied', { sessionID, requestID: id, reply });
  const room = createWaitingRoom<PermissionRequest, Reply>((directory, request) =>
    tellReply(directory, request, 'reject'),
  );

  const askPerson = async (call: AskingCall, request: PermissionRequest) => {
    call.abort.throwIfAborted();
    const reply = room.wait(call.directory, request, call.abort);
    events.publish(call.directory, 'permission.asked', request);
    const { response, message } = await reply;
    if (response === 'reject') {
      throw new PermissionRefused(refusedByPerson(message), { hasMessage: Boolean(message) });
    }
    if (response === 'always') saved.add(call.projectID, request.permission, request.always);
  };

  return {
    async ask(call, question) {
      const { permission, patterns } = question;
      const subjects = patterns.length > 0 ? patterns : ['*'];
      const those = (action: string) =>
        subjects.filter((subject) => actionFor(call.rules, permission, subject) === action);
      const forbidden = those('deny');
      if (forbidden.length > 0) throw new PermissionRefused(forbiddenByRule(permission, forbidden));
      if (those('ask').every((subject) => saved.covers(call.projectID, permission, subject))) return;
      const { sessionID, tool } = call;
      await askPerson(call, { id: identifier('per'), sessionID, tool, ...question });
    },
    pending: room.pending,
    reply(id, response, message) {
      const asked = room.take(id);
      if (!asked) return false;
      tellReply(asked.directory, asked.request, response);
      asked.answer({ response, message });
      return true;
    },
    saved: (projectID) => saved.of(projectID).map(({ id, action, resource }) => ({ id, action, resource })),
    forget: saved.forget,
    drop: room.drop,
  };
}

// The application recognises both refusals by these words.
export const forbiddenByRule = (permission: string, subjects: readonly string[]) =>
  `The user has specified a rule which prevents you from using this specific tool call: ${permission} ${subjects.join(', ')}. Don't look for a way around it: go on without it, or tell the person what could not be done.`;

export const refusedByPerson = (message?: string) =>
  message
    ? `The user rejected permission to use this specific tool call with the following feedback: ${message}`
    : "The user rejected permission to use this specific tool call. Don't repeat it: go on without it, or ask the person what to do instead.";
