/*
 * Turns what the services of one account report into pushes to the interface page. Some reports
 * also lead to a system notification, to work on the browser tabs or to a call back into the
 * account. Engine events may pass through the relay, and a promise chain then keeps them in order;
 * the other pushes go out at once and don't wait for that chain.
 */
import type { Desktop } from '../../../platform/desktop.ts';
import type { Window } from '../../../platform/window.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { AccountNotices } from '../../server/account-notices.ts';
import type { Push } from '../channels/push.ts';
import type { Logger } from '../log/logger.ts';
import type { BrowserTabs } from '../neighbours.ts';
import type { AccountSeating } from './account-seating.ts';

export interface WindowNoticesDeps {
  readonly userId: string;
  readonly push: Push;
  readonly notifications: Desktop['notifications'];
  /**
   * The window, the tabs and the seating are functions rather than values, so each use asks for
   * what is there at that moment; the first and the tabs may be null.
   */
  window(): Window | null;
  revealWindow(): void;
  browserTabs(): BrowserTabs | null;
  seating(): AccountSeating;
  /** The account that is seated now, which may be another than this one. */
  seatedUserId(): string | null;
  /** Makes an engine event fit for the window; null passes events on as they are. */
  readonly relay: ((event: EngineEvent) => Promise<EngineEvent>) | null;
  reportEngineFailure(error: Error, context: { readonly generation: number }): void;
  onServerBack(): void;
  readonly logger: Logger;
}

/** What the services of an account tell becomes pushes to the interface page. */
export function createWindowNotices(deps: WindowNoticesDeps): AccountNotices {
  const { push, relay, logger, browserTabs } = deps;
  // The tail of the chain: each relayed event hangs its push on it and becomes the new tail.
  let delivered = Promise.resolve();

  /** The relay may take its time with one event; the window gets them in the engine's order all the same. */
  const deliver = (event: EngineEvent) => {
    // Without a relay there is nothing to wait for, so the push happens within the call.
    if (!relay) return push('chatEngineEvent', event);
    // The relay starts on each event at once and only the pushes queue up. If event A takes 50 ms
    // and B takes 5, B is ready first and still goes out after A. A failure becomes null, so that
    // event is dropped and those behind it go on.
    const rewritten = relay(event).catch((error: unknown) => {
      logger.warn(`Engine event was not delivered: ${messageOf(error)}`);
      return null;
    });
    delivered = delivered.then(async () => {
      const ready = await rewritten;
      if (ready) push('chatEngineEvent', ready);
    });
  };

  return {
    engineState({ status, reason, generation }) {
      logger.info(`Engine state: ${status}`);
      if (status === 'fatal') {
        deps.reportEngineFailure(new Error(`Engine entered a fatal state: ${reason ?? ''}`), { generation });
      }
      // The page gets the status and the reason; the generation goes only into the failure report.
      push('chatEngineStateChanged', { status, reason });
    },
    engineEvent: deliver,
    engineResumed: () => push('chatEngineResumed', undefined),
    contextBreakdownChanged: (sessionID) => push('chatContextBreakdownChanged', sessionID),

    tasksChanged: () => push('chatScheduledTasksChanged', undefined),
    // Built here in the shape of an engine event, so it reaches the page on the same channel, but
    // it passes neither the relay nor its queue.
    taskConsentWaiting: (sessionID, waiting) =>
      push('chatEngineEvent', {
        id: null,
        type: 'orvanta.task.consent-waiting',
        sessionID,
        directory: null,
        project: null,
        properties: { sessionID, waiting },
      }),
    taskNotice: (notice) => push('chatTaskNotice', notice),
    systemTaskNotice({ heading, text, sessionID }) {
      const onClick = () => {
        deps.revealWindow();
        // A click may come long after the notice was shown. If another account is seated by then,
        // the window still comes forward but the task isn't opened.
        if (deps.seatedUserId() !== deps.userId) return;
        // The session is left with the seating before the page is told, because the push itself
        // carries no id.
        deps.seating().askForTask(deps.userId, sessionID);
        push('chatTaskOpen', undefined);
      };
      deps.notifications.show({ title: heading, body: text, onClick }).catch((error: unknown) => {
        logger.warn(`Task notification was not shown: ${messageOf(error)}`);
      });
    },
    // No window counts as not focused.
    windowFocused: () => deps.window()?.state.focused ?? false,

    threadSynced: (threadId, cause) => push('chatThreadSynced', { threadId, cause }),
    threadRefused: (threadId, code, fields) => push('chatThreadRefused', { threadId, code, fields }),
    threadDeletedElsewhere(threadId) {
      browserTabs()
        ?.closeThread(threadId)
        .catch((error: unknown) => {
          logger.warn(`Browser tabs of a chat deleted elsewhere did not close: ${messageOf(error)}`);
        });
    },
    presenceLearned: () => browserTabs()?.retryAccount(),

    artifactSaved: () => push('chatArtifactSaved', undefined),
    filesLinked: (threadId) => push('filesLinked', threadId),
    browserReads: (snapshot) => push('browserReadsChanged', snapshot),

    stateNotice(notice) {
      push('chatStateNotice', notice);
      // The page hears of the notice first, then the server's return is acted on.
      if (notice.kind === 'box-back') deps.onServerBack();
    },
    // The result is dropped on purpose, so the caller doesn't wait for the look at the state.
    boxSeen: () => void deps.seating().lookAtBoxState(),
    unauthorized: deps.revealWindow,
  };
}
