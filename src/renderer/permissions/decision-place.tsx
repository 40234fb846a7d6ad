import { type FocusEvent, useState } from 'react';
import { usePendingPermission, usePendingQuestion } from '../live/live-provider.tsx';
import { bridge } from '../page-bridge.ts';
import { useSelected } from '../state/observable.ts';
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
  readonly answers: PersonAnswers;
}

/** What the agent waits for in the open chat: a permission first, and of each kind the oldest. */
export function DecisionPlace({ sessionID, directory, mode, answers }: DecisionPlaceProps) {
  const permission = usePendingPermission(sessionID);
  const question = usePendingQuestion(sessionID);
  const answering = useSelected(answers, (state) => state.answering);
  const [questionInUse, setQuestionInUse] = useState<string | null>(null);
  const card = permission && isAskedInCard(permission) ? permission : null;
  const dialog = card ? null : permission;
  const showTab = (tabId: string) => {
    if (sessionID !== null) void bridge().browser.select({ sessionID, tabId });
  };
  const noteLeaving = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // Whoever looks into another window comes back to the same place.
    const stays = [relatedTarget, document.activeElement].some((place) => currentTarget.contains(place as Node | null));
    if (!stays) setQuestionInUse(null);
  };

  return (
    <>
      {/* Whoever writes an answer goes on with it: a card waits until they leave, and a dialog lies over the panel. */}
      {question && (!card || question.id === questionInUse) ? (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only hears of what is inside
        <div onFocus={() => setQuestionInUse(question.id)} onBlur={noteLeaving}>
          <QuestionPanel
            key={question.id}
            request={question}
            busy={answering.includes(question.id)}
            onAnswer={(given) => answers.question(question, given)}
          />
        </div>
      ) : card ? (
        <DecisionCard key={card.id} request={card} busy={answering.includes(card.id)} answers={answers} />
      ) : (
        <BrowserWaitCard sessionID={sessionID} mode={mode} onOpen={showTab} />
      )}
      {dialog && (
        <PermissionDialog
          request={dialog}
          directory={directory}
          busy={answering.includes(dialog.id)}
          onReply={(...answer) => answers.permission(dialog, ...answer)}
          onAlways={() => answers.connectorAlways(dialog)}
          onStop={() => answers.stop(dialog)}
        />
      )}
    </>
  );
}

const isAskedInCard = ({ outbound, agentSite, libraryFile }: PermissionRequest) =>
  Boolean(outbound ?? agentSite ?? libraryFile);

interface DecisionCardProps {
  readonly request: PermissionRequest;
  readonly busy: boolean;
  readonly answers: PersonAnswers;
}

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
