/*
 * Answers the page's requests about scheduled tasks. Payloads are checked here before the
 * account's tasks service sees them, and bad input gets a quiet answer: an empty list, a refusal
 * or nothing.
 */
import { asJsonObject } from '../../../contract/json-object.ts';
import { refusal } from '../../../shared/result.ts';
import { TASK_COMMANDS, type TaskCommand } from '../../../shared/scheduled-task.ts';
import type { App } from '../../app.ts';
import { accountOperations } from './account-operation.ts';
import type { RequestHandlers } from './register-channels.ts';

export function chatTaskHandlers(app: Pick<App, 'accounts' | 'seating'>) {
  const account = accountOperations(app);
  return {
    async chatScheduledTasks(sessionID) {
      return typeof sessionID === 'string' ? account('tasks', 'list')(sessionID) : [];
    },
    chatTaskBoard: account('tasks', 'board'),
    async chatScheduledTaskCommand(payload) {
      const command = readTaskCommand(payload);
      return command ? account('tasks', 'command')(command) : refusal('Invalid task command');
    },
    async chatPermissionShown(permissionID) {
      // Without a usable id there is nothing to mark as shown, and the page gets no error.
      if (typeof permissionID !== 'string' || permissionID === '') return;
      await account('tasks', 'permissionShown')(permissionID);
    },
    chatTakeTaskOpen: () => app.seating.takeTaskOpen(),
  } satisfies Partial<RequestHandlers>;
}

function readTaskCommand(payload: unknown): TaskCommand | null {
  const { sessionID, id, command } = asJsonObject(payload);
  // Taking the name from the list, not from the payload, gives it the type of a known command. An
  // unlisted one is undefined here and makes the whole result null.
  const known = TASK_COMMANDS.find((name) => name === command);
  return typeof sessionID === 'string' && typeof id === 'string' && known ? { sessionID, id, command: known } : null;
}
