import type { App } from '../app.ts';
import { checkedHandlers } from './chat-checked-handlers.ts';
import { chatDashboardHandlers } from './chat-dashboard-channels.ts';
import { chatDocumentHandlers } from './chat-document-channels.ts';
import { chatSavingHandlers } from './chat-saving-channels.ts';
import { chatSessionHandlers } from './chat-session-channels.ts';
import { chatSkillHandlers } from './chat-skill-channels.ts';
import { chatTaskHandlers } from './chat-task-channels.ts';
import { chatThreadHandlers } from './chat-thread-channels.ts';
import { chatTurnHandlers } from './chat-turn-channels.ts';
import type { GroupHandlers } from './register-channels.ts';

export function chatHandlers(
  app: Pick<
    App,
    'accounts' | 'browserTabs' | 'deviceIdentity' | 'exports' | 'logger' | 'saving' | 'scriptApprovals' | 'seating'
  >,
): GroupHandlers<'chat'> {
  const handlers = {
    ...chatSessionHandlers(app),
    ...chatTurnHandlers(app),
    ...chatTaskHandlers(app),
    ...chatSkillHandlers(app),
    ...chatThreadHandlers(app),
    ...chatDashboardHandlers(app),
    ...chatDocumentHandlers(app),
    ...chatSavingHandlers(app),
  };
  return checkedHandlers(handlers, app.logger);
}
