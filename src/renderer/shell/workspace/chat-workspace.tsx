/*
 * Builds the workspace services once for each mount and hands them to the tree below through a
 * provider. WorkspaceScope sits inside SidebarScope, takes the live store, the query cache and the
 * first words from hooks, and closes over them in the services.
 */
import { CancelledError, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import type { LocalSession } from '../../../shared/chat-session.ts';
import type { SessionState } from '../../../shared/session-state.ts';
import { localSessionsQuery, rereadLocalSessions } from '../../sidebar/queries/local-sessions.ts';
import { SidebarScope } from '../../sidebar/sidebar-scope.tsx';
import { useFirstWords } from '../../turn/lifecycle/first-words.ts';
import { useLiveStore } from '../../turn/live/live-provider.tsx';
import { isAtWork, threadOf } from '../../turn/live/live-state.ts';
import { Workspace } from './workspace.tsx';
import { WorkspaceProvider } from './workspace-context.ts';
import { createWorkspaceServices } from './workspace-services.ts';

/** All that exists only while a person is signed in. */
export function ChatWorkspace({ state }: { state: SessionState }) {
  return (
    <SidebarScope>
      <WorkspaceScope state={state} />
    </SidebarScope>
  );
}

function WorkspaceScope({ state }: { state: SessionState }) {
  const live = useLiveStore();
  const cache = useQueryClient();
  const { remember } = useFirstWords();
  // The initializer runs on mount only, so the services keep one identity over later renders and
  // hold the values of the first.
  const [services] = useState(() => {
    const readSessions = async (): Promise<readonly LocalSession[]> => {
      try {
        // Without await here, a rejection would go straight to the caller and the catch below
        // would never see it.
        return await cache.fetchQuery(localSessionsQuery(live));
      } catch (error) {
        // Somebody else has them read anew.
        if (error instanceof CancelledError) return readSessions();
        throw error;
      }
    };
    return createWorkspaceServices({
      readSessions,
      refreshSessions: () => rereadLocalSessions(cache),
      // Reads the live state when called, so the answer is current although the services are made
      // once.
      isAtWork: (sessionID) => isAtWork(threadOf(live.state.live, sessionID)),
      rememberFirstWords: remember,
    });
  });
  return (
    <WorkspaceProvider value={services}>
      <Workspace state={state} />
    </WorkspaceProvider>
  );
}
