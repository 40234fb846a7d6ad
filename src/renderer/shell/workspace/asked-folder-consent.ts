/*
 * Keeps a single question about a folder's rules in step with the open chat. Changes of the chat
 * or the live state, new messages, answers and failures all end in `look`, which works out anew
 * what to ask; a waiting message goes before the consent that scheduled tasks need. An answer to a
 * message resolves the promise that `ask` returned, while a yes for tasks goes through the bridge.
 */
import type { FolderConsentRequest } from '../../../shared/chat-result.ts';
import { threadOf } from '../../live/live-state.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { REPLY_FAILED } from '../../permissions/person-answers.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import type { ChatActionDeps } from './actions/chat-action-deps.ts';
import { sessionIdOf } from './active-chat.ts';

/** Whether the agent may work in a folder whose own rules weaken ours. */
interface AskedConsent {
  readonly consent: FolderConsentRequest;
  answer(agreed: boolean): void;
}

/** The consent that the open chat waits for: for a message of the person's, or else for its scheduled tasks. */
export interface FolderConsent extends Observable<{ readonly asked: AskedConsent | null }> {
  /** For a message. Whoever stops it or leaves its chat hasn't agreed. */
  ask(consent: FolderConsentRequest, sessionID: string, stop: AbortSignal): Promise<boolean>;
  follow(): () => void;
}

interface WaitingMessage {
  readonly sessionID: string;
  readonly consent: FolderConsentRequest;
  settle(agreed: boolean): void;
}

interface FolderConsentDeps extends Pick<ChatActionDeps, 'open' | 'tellFailure'> {
  readonly live: LiveStore;
}

export function createFolderConsent({ open, live, tellFailure }: FolderConsentDeps): FolderConsent {
  const question = createObservable<{ readonly asked: AskedConsent | null }>({ asked: null });
  let message: WaitingMessage | null = null;
  let isSameVisit = () => false;
  /** The rules that the person has decided about since they came to the chat: its tasks don't ask about them again. */
  let answered: string | null = null;

  function look(): void {
    const { chat, opening } = open.state;
    if (opening !== null) return;
    if (!isSameVisit()) answered = null;
    isSameVisit = open.watchWants();
    const sessionID = chat?.readOnly ? null : sessionIdOf(chat);
    // Settling also clears `message`, so the lines below no longer see the refused one.
    if (message?.sessionID !== sessionID) message?.settle(false);
    const ofTasks = sessionID === null ? null : threadOf(live.state.live, sessionID).consent;
    // After an answer about state "a", tasks that need "a" give null here, while "b" is still
    // asked about.
    const consent = message?.consent ?? (ofTasks?.state === answered ? null : ofTasks);
    // Compared by identity: `look` runs at each live change, and would otherwise set a new object
    // with a new `answer` each time.
    if (consent === (question.state.asked?.consent ?? null)) return;
    question.set({ asked: consent && { consent, answer: (agreed) => answer(consent, agreed) } });
  }

  function answer(consent: FolderConsentRequest, agreed: boolean): void {
    // Has to come before `look`, which would ask the tasks' question again. A no to tasks is kept
    // only here, as nothing is sent.
    answered = consent.state;
    if (message?.consent === consent) message.settle(agreed);
    else if (agreed) void allow(consent);
    look();
  }

  async function allow({ directory, state }: FolderConsentRequest): Promise<void> {
    const allowed = await bridge().chat.allowFolderRules({ directory, state }).catch(refusalOf);
    if (allowed.ok) return;
    tellFailure(REPLY_FAILED, allowed.reason);
    // Asks again after a failure, unless another decision has replaced this one meanwhile.
    if (answered === state) answered = null;
    look();
  }

  return Object.assign(question, {
    ask: (consent: FolderConsentRequest, sessionID: string, stop: AbortSignal) =>
      new Promise<boolean>((resolve) => {
        const settle = (agreed: boolean) => {
          // An abort can come after the answer or after a newer message: resolving twice does
          // nothing, and the newer one stays.
          if (message === waiting) message = null;
          resolve(agreed);
        };
        const waiting = { sessionID, consent, settle };
        // Has to run before the replacement, or the new message would refuse itself.
        message?.settle(false);
        message = waiting;
        stop.addEventListener('abort', () => {
          settle(false);
          look();
        });
        look();
      }),
    follow() {
      const ends = [open.subscribe(look), live.subscribe(look)];
      return () => {
        for (const end of ends) end();
      };
    },
  });
}
