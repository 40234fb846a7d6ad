/*
 * Maps the scheduled task channels to the account's tasks service.
 */
import type { App } from '../app.ts';
import { accountOperations } from './account-operation.ts';
import type { RequestHandlers } from './register-channels.ts';

export function chatTaskHandlers(app: Pick<App, 'accounts' | 'seating'>) {
  const account = accountOperations(app);
  return {
    chatScheduledTasks: account('tasks', 'list'),
    chatTaskBoard: account('tasks', 'board'),
    chatScheduledTaskCommand: account('tasks', 'command'),
    chatPermissionShown: account('tasks', 'permissionShown'),
    // Asked of the seating itself and not of the account's services, so it doesn't go through
    // accountOperations.
    chatTakeTaskOpen: () => app.seating.takeTaskOpen(),
  } satisfies Partial<RequestHandlers>;
}
