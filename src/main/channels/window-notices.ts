import { messageOf } from '../../shared/message-of.ts';
import type { AccountNotices } from '../account/account-notices.ts';
import type { App } from '../app.ts';
import type { Logger } from '../log/logger.ts';

type NotifiedApp = Pick<App, 'accounts' | 'browserTabs' | 'desktop' | 'push' | 'reporting' | 'seating' | 'window'>;

/**
 * What the services of an account tell becomes pushes to the interface page. Another account may be seated when they
 * do.
 */
export function createWindowNotices(app: NotifiedApp, userId: string, logger: Logger): AccountNotices {
  const { push } = app;
  /** What is still under way when the person leaves fails for want of a session, which is no news to anybody. */
  const isHere = () => app.accounts.current()?.userId === userId;

  return {
    engineState({ status, reason, generation }) {
      logger.info(`Engine state: ${status}`);
      if (status === 'fatal') {
        app.reporting.reportFatal('engine', new Error(`Engine entered a fatal state: ${reason ?? ''}`), { generation });
      }
      push('chatEngineStateChanged', { status, reason });
    },
    engineEvent: (event) => push('chatEngineEvent', event),
    engineResumed: () => push('chatEngineResumed', undefined),
    contextBreakdownChanged: (sessionID) => push('chatContextBreakdownChanged', sessionID),
    turnStarted: (sessionID) => app.browserTabs.turns.started(sessionID),
    turnEnded: (sessionID) => app.browserTabs.turns.ended(sessionID),

    tasksChanged: () => push('chatScheduledTasksChanged', undefined),
    taskNotice: (notice) => push('chatTaskNotice', notice),
    systemTaskNotice({ heading, text, sessionID }) {
      const onClick = () => {
        app.window.reveal();
        if (!isHere()) return;
        app.seating.askForTask(userId, sessionID);
        push('chatTaskOpen', undefined);
      };
      app.desktop.notifications.show({ title: heading, body: text, onClick }).catch((error: unknown) => {
        logger.warn(`Task notification was not shown: ${messageOf(error)}`);
      });
    },
    windowFocused: () => app.window.current()?.state.focused ?? false,

    threadSynced: (threadId, cause) => push('chatThreadSynced', { threadId, cause }),
    threadRefused: (threadId, code, fields) => push('chatThreadRefused', { threadId, code, fields }),
    chatGone(sessionID) {
      app.browserTabs.closeThread(sessionID).catch((error: unknown) => {
        logger.warn(`Browser tabs of a deleted chat did not close: ${messageOf(error)}`);
      });
    },
    presenceLearned: () => app.browserTabs.retryAccount(),

    artifactSaved: () => push('chatArtifactSaved', undefined),
    filesLinked: (threadId) => push('filesLinked', threadId),
    browserReads(snapshot) {
      // Of somebody who has left, whose agent is still at work, the next person's page would take it for its own.
      if (app.accounts.active()?.userId === userId) push('browserReadsChanged', snapshot);
    },
    agentSites: (sites) => push('browserAgentSitesChanged', sites),

    stateNotice(notice) {
      if (!isHere()) return;
      push('chatStateNotice', notice);
      if (notice.kind === 'box-back') app.reporting.refreshConfig();
    },
    boxSeen: () => void app.seating.lookAtBoxState(),
    unauthorized() {
      if (isHere()) app.window.reveal();
    },
  };
}
