/*
 * Carries the person's replies to the engine and reads back which permissions and questions still
 * wait for one. Requests go through ask, and where a method makes a single request, a failed
 * answer is returned as it came. rejectPendingPermissions is built on the others: it reads the
 * folder's pending list, works out which sessions belong to the chat, then sends a reject through
 * replyPermission for each matching request. Nothing is remembered between calls, so the engine's
 * answer is the only state.
 */
import { pathSegment } from '../../../contract/box-requests.ts';
import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import type { PermissionReply, QuestionReply, SavedPermission } from '../../../shared/permission-reply.ts';
import { success } from '../../../shared/result.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';
import { descendantsOf, type SessionList } from '../sessions/session-list.ts';

/** What the engine's turns wait for: the person's permissions and answers. */
export interface WaitingForPerson {
  replyPermission(reply: PermissionReply): Promise<ChatResult<null>>;
  /** Of the chat and of all that the agent began within it. Tells how many there were. */
  rejectPendingPermissions(session: SessionRef): Promise<ChatResult<number>>;
  /** The engine's own list for one folder. */
  pendingPermissions(directory: string): Promise<ChatResult<unknown>>;
  replyQuestion(reply: QuestionReply): Promise<ChatResult<null>>;
  pendingQuestions(directory: string): Promise<ChatResult<readonly unknown[]>>;
  savedPermissions(projectID: string): Promise<ChatResult<readonly SavedPermission[]>>;
  deleteSavedPermission(id: string): Promise<ChatResult<null>>;
}

export function createWaitingForPerson(
  { ask }: EngineRequests,
  listSessions: SessionList['listSessions'],
): WaitingForPerson {
  // Drops the engine's body on success, so a caller learns only that the request went through; a
  // failure keeps its own error.
  const done = async (asked: Promise<ChatResult<unknown>>): Promise<ChatResult<null>> => {
    const answer = await asked;
    return answer.ok ? success(null) : answer;
  };
  const replyPermission: WaitingForPerson['replyPermission'] = (reply) => {
    const { sessionID, permissionID, directory, response, message } = reply;
    const id = pathSegment(permissionID);
    // Without a message the reply goes under the session's path as response. With one, even an
    // empty string, it goes to a path that names no session, and the same value is sent as reply.
    const [path, body] =
      message === undefined
        ? [`${sessionPath(sessionID)}/permissions/${id}`, { response }]
        : [`/permission/${id}/reply`, { reply: response, message }];
    return done(ask('the permission reply', { method: 'POST', path, query: { directory }, body }));
  };
  const pendingPermissions = (directory: string) =>
    ask('to list pending permissions', { method: 'GET', path: '/permission', query: { directory } });

  return {
    replyPermission,
    pendingPermissions,
    async rejectPendingPermissions({ sessionID, directory }) {
      const pending = await pendingPermissions(directory);
      if (!pending.ok) return pending;
      const sessions = await listSessions();
      // If the sessions can't be listed, the family is the chat alone: its own requests are still
      // rejected, those of its descendants stay pending.
      const family = new Set<unknown>([sessionID, ...descendantsOf(sessions.ok ? sessions.value : [], sessionID)]);
      let rejected = 0;
      for (const request of Array.isArray(pending.value) ? pending.value.filter(isJsonObject) : []) {
        const { id, sessionID: asker } = request;
        // The list covers the whole folder, so requests of other chats in it must be passed over.
        if (typeof id !== 'string' || typeof asker !== 'string' || !family.has(asker)) continue;
        const reply: PermissionReply = { sessionID: asker, permissionID: id, response: 'reject', directory };
        // Replies go one after another. A failed one neither stops the rest nor counts: three
        // requests with one failure give 2.
        if ((await replyPermission(reply)).ok) rejected += 1;
      }
      return success(rejected);
    },
    replyQuestion({ requestID, directory, answers }) {
      const path = `/question/${pathSegment(requestID)}/reply`;
      return done(ask('the question reply', { method: 'POST', path, query: { directory }, body: { answers } }));
    },
    async pendingQuestions(directory) {
      const listed = await ask('to list pending questions', { method: 'GET', path: '/question', query: { directory } });
      // A body that isn't a list is taken as no questions, not as a failure.
      return listed.ok ? success(Array.isArray(listed.value) ? listed.value : []) : listed;
    },
    async savedPermissions(projectID) {
      const path = '/api/permission/saved';
      const listed = await ask('to list saved permissions', { method: 'GET', path, query: { projectID } });
      return listed.ok ? success(readSavedPermissions(listed.value)) : listed;
    },
    deleteSavedPermission: (id) =>
      done(
        ask('to reset the saved permission', { method: 'DELETE', path: `/api/permission/saved/${pathSegment(id)}` }),
      ),
  };
}

function readSavedPermissions(body: unknown): readonly SavedPermission[] {
  const { data } = asJsonObject(body);
  if (!Array.isArray(data)) return [];
  return data.filter(isJsonObject).flatMap(({ id, action, resource }) => {
    // An entry without an id could never be deleted by deleteSavedPermission, so it is left out; a
    // missing action or resource only becomes an empty string.
    if (typeof id !== 'string') return [];
    return [{ id, action: textOr(action), resource: textOr(resource) }];
  });
}

const textOr = (value: unknown) => (typeof value === 'string' ? value : '');
