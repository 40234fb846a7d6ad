import { usePendingDecision } from '../live/live-provider.tsx';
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

/** What the agent waits for in the open chat, the oldest request first. */
export function DecisionPlace({ sessionID, directory, mode, answers }: DecisionPlaceProps) {
  const pending = usePendingDecision(sessionID);
  const answering = useSelected(answers, (state) => state.answering);
  const busy = pending !== null && answering.includes(pending.id);
  const showTab = (tabId: string) => {
    if (sessionID !== null) void bridge().browser.select({ sessionID, tabId });
  };

  if (pending && 'questions' in pending) {
    const onAnswer = (given: readonly (readonly string[])[]) => answers.question(pending, given);
    return <QuestionPanel key={pending.id} request={pending} busy={busy} onAnswer={onAnswer} />;
  }
  if (pending && isAskedInCard(pending)) {
    return <RequestCard key={pending.id} request={pending} busy={busy} answers={answers} />;
  }
  return (
    <>
      {pending && (
        <PermissionDialog
          key={pending.id}
          request={pending}
          folder={pending.folder ?? 'рабочая папка'}
          directory={directory}
          busy={busy}
          onReply={(...answer) => answers.permission(pending, ...answer)}
          onAlways={() => answers.connectorAlways(pending)}
          onStop={() => answers.stop(pending)}
        />
      )}
      <BrowserWaitCard sessionID={sessionID} mode={mode} onOpen={showTab} />
    </>
  );
}

const isAskedInCard = ({ outbound, agentSite, libraryFile }: PermissionRequest) =>
  Boolean(outbound ?? agentSite ?? libraryFile);

interface RequestCardProps {
  readonly request: PermissionRequest;
  readonly busy: boolean;
  readonly answers: PersonAnswers;
}

function RequestCard({ request, busy, answers }: RequestCardProps) {
  const shown = { request, busy };
  if (request.outbound) {
    return <OutboundRequestCard {...shown} onAnswer={(answer) => answers.outbound(request, answer)} />;
  }
  if (request.agentSite) {
    return <AgentSiteRequestCard {...shown} onAnswer={(answer) => answers.agentSite(request, answer)} />;
  }
  return <LibraryFileRequestCard {...shown} onAnswer={(answer) => answers.libraryFile(request, answer)} />;
}
