/*
 * Turns the consent that the open chat's thread waits for into an observable question, and sends a
 * yes over the bridge. Changes of the open chat and of the live store both run look, which
 * compares the waiting request with the one shown and the one answered. An answer takes the
 * question away at once; a failed grant lets it come back.
 */
import type { FolderConsentRequest } from '../../../shared/chat-result.ts';
import { threadOf } from '../../live/live-state.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { REPLY_FAILED } from '../../permissions/person-answers.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import type { ChatActionDeps } from './actions/chat-action-deps.ts';
import { sessionIdOf } from './active-chat.ts';
import type { AskedQuestion, Question } from './questions.ts';

/** Whether the agent may work in a folder whose own rules weaken ours. */
export const folderConsentQuestion = ({ weakenings }: FolderConsentRequest): Question => ({
  title: 'Папка меняет правила работы ассистента',
  body: `В этой папке: ${weakenings.join('; ')}. Правила папки сильнее наших — согласие действует, пока они не изменятся, и не переживает перезапуск приложения.`,
  confirmLabel: 'Работать с этими правилами',
  cancelLabel: 'Отмена',
});

/** The consent that tasks of the open chat wait for. Nobody has asked for them just now, so it comes between nothing. */
export interface TaskConsent extends Observable<{ readonly asked: AskedQuestion | null }> {
  follow(): () => void;
}

interface TaskConsentDeps extends Pick<ChatActionDeps, 'open' | 'tellFailure'> {
  readonly live: LiveStore;
}

export function createTaskConsent({ open, live, tellFailure }: TaskConsentDeps): TaskConsent {
  const question = createObservable<{ readonly asked: AskedQuestion | null }>({ asked: null });
  let isSameVisit = () => false;
  let shown: FolderConsentRequest | null = null;
  let answered: FolderConsentRequest | null = null;

  /** Who says no is asked again when they come back to the chat. */
  function look(): void {
    const { chat, opening } = open.state;
    // While another chat is on its way, the question stays as it was and the visit isn't renewed.
    if (opening !== null) return;
    // An answer holds for one visit: once another chat has been wanted, the check turns false and
    // the same request may be asked again.
    if (!isSameVisit()) answered = null;
    isSameVisit = open.watchWants();
    const sessionID = chat?.readOnly ? null : sessionIdOf(chat);
    const waiting = sessionID === null ? null : threadOf(live.state.live, sessionID).consent;
    const consent = waiting === answered ? null : waiting;
    // Without this, each change in the live store would publish a new question for the same
    // request.
    if (consent === shown) return;
    shown = consent;
    const answer = (agreed: boolean) => {
      // Must be set before look, which then finds nothing left to ask and clears the question.
      answered = consent;
      look();
      if (consent && agreed) void allow(consent);
    };
    question.set({ asked: consent && { ...folderConsentQuestion(consent), answer } });
  }

  async function allow(consent: FolderConsentRequest): Promise<void> {
    const { directory, state } = consent;
    const allowed = await bridge().chat.allowFolderRules({ directory, state }).catch(refusalOf);
    if (allowed.ok) return;
    tellFailure(REPLY_FAILED, allowed.reason);
    // A later answer to another request stays; only this one is forgotten.
    if (answered === consent) answered = null;
    look();
  }

  return Object.assign(question, {
    follow() {
      const ends = [open.subscribe(look), live.subscribe(look)];
      return () => {
        for (const end of ends) end();
      };
    },
  });
}
