import { useEffect } from 'react';
import type { SessionState } from '../../../shared/session-state.ts';
import { bridge } from '../../bridge.ts';
import { TemporaryFrame } from '../../composer/temporary/temporary-frame.tsx';
import { ShortcutsDialog } from '../../shortcuts/shortcuts-dialog.tsx';
import { Sidebar } from '../../sidebar/sidebar.tsx';
import { useSelected } from '../../state/use-selected.ts';
import { keepTurnActivity } from '../../turn/following/keep-turn-activity.ts';
import { useLive } from '../../turn/live/live-provider.tsx';
import { countRunningTurns } from '../../turn/live/live-store.ts';
import { AccountMenu } from '../account-menu.tsx';
import { EngineStallBanner } from '../engine/engine-stall-banner.tsx';
import { engineStall } from '../engine/engine-state.ts';
import { WorkspaceLayout } from '../layout/workspace-layout.tsx';
import { useReportTurns } from '../update/use-report-turns.ts';
import { sidebarActiveId } from './chat-identities.ts';
import { MainPane } from './main-pane.tsx';
import { QuestionDialog } from './questions/question-dialog.tsx';
import { useWorkspace } from './workspace-context.ts';

/** The main screen of a signed-in person. */
export function Workspace({ state }: { state: SessionState }) {
  const { open, actions, start, questions } = useWorkspace();
  const engine = useSelected(start, (state) => state.engine);
  const stall = engineStall(engine);
  const activeId = useSelected(open, ({ chat, opening }) => opening ?? sidebarActiveId(chat));
  const isOpen = useSelected(open, ({ chat }) => chat !== null);
  const isTemporary = useSelected(open, ({ chat }) => chat?.temporary ?? false);

  useEffect(() => {
    const ends = [bridge().chat.onEngineStateChanged(start.takeEngine), keepTurnActivity()];
    void start.bootstrap();
    return () => {
      for (const end of ends) end();
    };
  }, [start]);
  useReportTurns(useLive(countRunningTurns));

  return (
    <WorkspaceLayout
      sidebar={
        <Sidebar
          activeId={activeId}
          engine={engine}
          onOpen={actions.openTarget}
          onNewChat={actions.newChatHere}
          account={<AccountMenu serverOrigin={state.serverOrigin} />}
        />
      }
      onNewChat={actions.newChatHere}
      onNewTemporaryChat={actions.newTemporaryChat}
    >
      {isOpen && stall !== null && <EngineStallBanner message={stall} onEngine={start.takeEngine} />}
      <MainPane />
      <QuestionDialog questions={questions} />
      <ShortcutsDialog />
      {isTemporary && <TemporaryFrame />}
    </WorkspaceLayout>
  );
}
