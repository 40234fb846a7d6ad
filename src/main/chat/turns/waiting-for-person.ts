import { pathSegment } from '../../../contract/box-requests.ts';
import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { PermissionReply, QuestionReply, SavedPermission } from '../../../shared/permission-reply.ts';
import { success } from '../../../shared/result.ts';
import type { EngineRequests } from '../engine-requests.ts';

/** What the engine's turns wait for: the person's permissions and answers. */
export interface WaitingForPerson {
  replyPermission(reply: PermissionReply): Promise<ChatResult<null>>;
  /** The engine's own list for one folder. */
  pendingPermissions(directory: string): Promise<ChatResult<unknown>>;
  replyQuestion(reply: QuestionReply): Promise<ChatResult<null>>;
  pendingQuestions(directory: string): Promise<ChatResult<readonly unknown[]>>;
  savedPermissions(projectID: string): Promise<ChatResult<readonly SavedPermission[]>>;
  deleteSavedPermission(id: string): Promise<ChatResult<null>>;
}

export function createWaitingForPerson({ ask }: EngineRequests): WaitingForPerson {
  const done = async (asked: Promise<ChatResult<unknown>>): Promise<ChatResult<null>> => {
    const answer = await asked;
    return answer.ok ? success(null) : answer;
  };
  return {
    replyPermission({ sessionID, permissionID, directory, response, message }) {
      const id = pathSegment(permissionID);
      const [path, body] =
        message === undefined
          ? [`/session/${pathSegment(sessionID)}/permissions/${id}`, { response }]
          : [`/permission/${id}/reply`, { reply: response, message }];
      return done(ask('the permission reply', { method: 'POST', path, query: { directory }, body }));
    },
    pendingPermissions: (directory) =>
      ask('to list pending permissions', { method: 'GET', path: '/permission', query: { directory } }),
    replyQuestion({ requestID, directory, answers }) {
      const path = `/question/${pathSegment(requestID)}/reply`;
      return done(ask('the question reply', { method: 'POST', path, query: { directory }, body: { answers } }));
    },
    async pendingQuestions(directory) {
      const listed = await ask('to list pending questions', { method: 'GET', path: '/question', query: { directory } });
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
    if (typeof id !== 'string') return [];
    return [{ id, action: textOr(action), resource: textOr(resource) }];
  });
}

const textOr = (value: unknown) => (typeof value === 'string' ? value : '');
