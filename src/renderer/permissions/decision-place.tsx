/*
 * Chooses what stands between the messages and the message field, and whether a dialog lies over
 * it. The requests of the open chat come from the shared `asked` state, and what the person
 * answers goes to `answers`. A permission is shown either as a card or as a dialog. Only a card
 * competes with the question for the same place, and the question keeps it while the focus is
 * inside.
 */
import { type FocusEvent, useState } from 'react';
import { useSelected } from '../state/observable.ts';
import { type AskedRequest, type AskedRequests, pendingIn } from './asked-requests.ts';
import { AgentSiteRequestCard } from './cards/agent-site-request-card.tsx';
import { BrowserWaitCard } from './cards/browser-wait-card.tsx';
import { LibraryFileRequestCard } from './cards/library-file-request-card.tsx';
import { OutboundRequestCard } from './cards/outbound-request-card.tsx';
import { PermissionDialog } from './dialogs/permission-dialog.tsx';
import type { PermissionMode } from './permission-mode.ts';
import type { PermissionRequest } from './permission-request.ts';
import type { PersonAnswers } from './person-answers.ts';
import { QuestionPanel } from './questions/question-panel.tsx';

interface DecisionPlaceProps {
  /** The open chat's; null where nothing can be answered. */
  readonly sessionID: string | null;
  readonly directory: string;
  readonly mode: PermissionMode;
  readonly requests: { readonly asked: AskedRequests; readonly answers: PersonAnswers };
  readonly onShowBrowserTab: (tabId: string) => void;
}

/** What the agent waits for in the open chat: a permission first, and of each kind the oldest. */
export function DecisionPlace({ sessionID, directory, mode, requests, onShowBrowserTab }: DecisionPlaceProps) {
  const { asked, answers } = requests;
  const shown = useSelected(asked, (state) => state);
  const { permission, question } = pendingIn(shown, sessionID);
  // Holds an id and not a flag, so that a later question doesn't count as in use because the one
  // before it was.
  const [questionInUse, setQuestionInUse] = useState<string | null>(null);
  // At most one of `card` and `dialog` is set, since both come from the same permission.
  const card = permission && isAskedInCard(permission.request) ? permission : null;
  const dialog = card ? null : permission;
  // React's onBlur also fires when the focus moves between elements inside the panel;
  // `relatedTarget` is then still within it. When the window itself loses the focus,
  // `relatedTarget` is null but `document.activeElement` stays the field, so the question remains
  // in use.
  const noteLeaving = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // Whoever looks into another window comes back to the same place.
    const stays = [relatedTarget, document.activeElement].some((place) => currentTarget.contains(place as Node | null));
    if (!stays) setQuestionInUse(null);
  };

  return (
    <>
      {/* Whoever writes an answer goes on with it: a card waits until they leave, and a dialog lies over the panel. */}
      {question && (!card || question.request.id === questionInUse) ? (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only hears of what is inside
        <div onFocus={() => setQuestionInUse(question.request.id)} onBlur={noteLeaving}>
          <QuestionPanel
            key={question.request.id}
            request={question.request}
            busy={isBusy(question)}
            onAnswer={(given) => answers.question(question.request, given)}
          />
        </div>
      ) : card ? (
        <DecisionCard key={card.request.id} request={card.request} busy={isBusy(card)} answers={answers} />
      ) : (
        <BrowserWaitCard sessionID={sessionID} mode={mode} onOpen={onShowBrowserTab} />
      )}
      {dialog && (
        <PermissionDialog
          request={dialog.request}
          directory={directory}
          busy={isBusy(dialog)}
          onReply={(...answer) => answers.permission(dialog.request, ...answer)}
          onAlways={() => answers.connectorAlways(dialog.request)}
          onStop={() => answers.stop(dialog.request)}
        />
      )}
    </>
  );
}

const isBusy = ({ state }: AskedRequest) => state === 'answering';

/**
 * An outbound request whose site is null is still an object, so it gets a card. With none of the
 * three set, the request goes to the dialog.
 */
const isAskedInCard = ({ outbound, agentSite, libraryFile }: PermissionRequest) =>
  Boolean(outbound ?? agentSite ?? libraryFile);

interface DecisionCardProps {
  readonly request: PermissionRequest;
  readonly busy: boolean;
  readonly answers: PersonAnswers;
}

/**
 * The order decides: a browser request that is also outbound gets the outbound card. The last
 * return has no check of its own and relies on `isAskedInCard`, so a new kind of card needs a
 * branch here as well as an entry there.
 */
function DecisionCard({ request, busy, answers }: DecisionCardProps) {
  const shown = { request, busy };
  if (request.outbound) {
    return <OutboundRequestCard {...shown} onAnswer={(answer) => answers.outbound(request, answer)} />;
  }
  if (request.agentSite) {
    return <AgentSiteRequestCard {...shown} onAnswer={(answer) => answers.agentSite(request, answer)} />;
  }
  return <LibraryFileRequestCard {...shown} onAnswer={(answer) => answers.libraryFile(request, answer)} />;
}
