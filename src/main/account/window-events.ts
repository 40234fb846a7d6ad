/*
 * Joins the engine's live events to the window's notices and collects, on request, the permissions
 * and questions that are still open. A live event is noted for its folder, relayed, put in order
 * and routed through the question preparation before it reaches the notices. Requests asked for
 * later take the same relay and the same preparation, over the folders noted so far. Both paths
 * share the folder list and the prepared questions, which are emptied whenever the engine leaves
 * its ready state.
 */
import type { Dispose } from '../../platform/listeners.ts';
import type { PendingRequests } from '../../shared/chat-result.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { ToldFile } from '../../shared/permission-reply.ts';
import { refusal } from '../../shared/result.ts';
import type { ChatController } from '../chat/chat-controller.ts';
import { type EngineEventRelay, inEngineOrder } from '../engine/events/engine-event-relay.ts';
import { EngineFolders, pendingPermissionEvents } from '../engine/events/pending-permission-events.ts';
import { addressReach } from '../engine/permissions/address-reach.ts';
import { QuestionPreparation } from '../engine/permissions/question-preparation.ts';
import { isAsTold } from '../engine/permissions/told-file.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../log/logger.ts';
import type { AccountNotices } from './account-notices.ts';

interface WindowEventsDeps {
  readonly engine: Pick<OpencodeSupervisor, 'onStateChange' | 'onEvent' | 'onResumed'>;
  readonly relay: EngineEventRelay;
  /** Asked for once the engine works. */
  readonly chat: () => Pick<ChatController, 'loadMessages' | 'pendingPermissions' | 'pendingQuestions'>;
  readonly notices: Pick<AccountNotices, 'engineState' | 'engineEvent' | 'engineResumed'>;
  readonly logger: Logger;
}

/** What the window learns of the engine's work: events in their order, and the requests that it missed. */
export interface WindowEvents {
  /** The agent's questions, too. */
  pendingPermissions(): Promise<PendingRequests>;
  isAsTold(file: ToldFile): Promise<boolean>;
  /** Requests may wait in that folder from now on. */
  noteFolder(directory: string): void;
  /**
   * Whoever creates the events owns these subscriptions and has to call each function to end them;
   * nothing here does it.
   */
  readonly unsubscribe: readonly Dispose[];
}

export function createWindowEvents({ engine, relay, chat, notices, logger }: WindowEventsDeps): WindowEvents {
  const folders = new EngineFolders();
  const questions = new QuestionPreparation({
    addressReach,
    // A failed load becomes null, so the preparation gets no reason for the failure.
    async readMessages(sessionID, directory) {
      const loaded = await chat().loadMessages({ sessionID, directory });
      return loaded.ok ? loaded.value : null;
    },
  });
  const deliver = inEngineOrder<RelayedEvent>(
    (event) => questions.route(event, notices.engineEvent),
    (error) => logger.warn(`Engine event was not delivered: ${messageOf(error)}`),
  );

  return {
    async pendingPermissions() {
      try {
        // The `await` matters: without it a rejected promise would leave the function past the
        // catch, and the caller would get an exception in place of a refusal.
        return await pendingPermissionEvents({
          folders: folders.list(),
          // The chat is fetched anew for each call, because it may not exist yet when these events
          // are created.
          listPermissions: (folder) => chat().pendingPermissions(folder),
          listQuestions: (folder) => chat().pendingQuestions(folder),
          relay,
          prepare: (event) => questions.prepare(event),
        });
      } catch (error) {
        return refusal(messageOf(error));
      }
    },
    isAsTold: (file) => isAsTold(file, relay),
    noteFolder: (directory) => folders.note(directory),
    unsubscribe: [
      engine.onStateChange(notices.engineState),
      engine.onStateChange(({ status }) => {
        // Any status but ready empties both stores, so folders and questions of an engine that has
        // stopped are not asked for in the next one.
        if (status === 'ready') return;
        folders.reset();
        questions.reset();
      }),
      engine.onEvent((event) => {
        // The folder is noted from the engine's own event, before the relay turns it into what the
        // window gets.
        folders.observe(event);
        deliver(relay(event));
      }),
      engine.onResumed(notices.engineResumed),
    ],
  };
}
