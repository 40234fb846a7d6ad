/*
 * Picks the screen to lay over the chat from the flags in the cover store, or null when neither is
 * set. Both screens get the session id of the active chat and close through the same
 * `closeAllChats`.
 */
import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { MyFilesScreen } from '../../library/my-files-screen.tsx';
import { useLiveStore } from '../../live/live-provider.tsx';
import { localSessionsQuery } from '../../sidebar/queries/local-sessions.ts';
import { useFirstWords } from '../../sidebar/rows/first-words.ts';
import { threadTitle } from '../../sidebar/rows/thread-titles.ts';
import { useSelected } from '../../state/observable.ts';
import { TasksScreen } from '../../tasks/tasks-screen.tsx';
import { sessionIdOf } from '../workspace/active-chat.ts';
import { useWorkspace } from '../workspace/workspace-services.ts';
import { closeAllChats, useAllChats } from './cover-store.ts';

/** The screen that lies over the chat, if one does. */
export function useCover(): ReactNode {
  const activeId = useSelected(useWorkspace().open, ({ chat }) => sessionIdOf(chat));
  const { tasks, files, filesQuery } = useAllChats((state) => state);
  // Tasks are looked at first, so they win if both flags are set.
  if (tasks) return <AllTasks activeId={activeId} />;
  if (!files) return null;
  // A changed query is a new key: React mounts the screen afresh, and no state from the earlier
  // query stays.
  return <MyFilesScreen key={filesQuery} query={filesQuery} activeId={activeId} onClose={closeAllChats} />;
}

function AllTasks({ activeId }: { readonly activeId: string | null }) {
  const { actions } = useWorkspace();
  const { known } = useFirstWords();
  // `enabled: false` keeps this component from fetching on its own; it reads what the cache holds
  // for the query and follows its changes. Until that is filled, `sessions` is undefined and is
  // passed on as such.
  const { data: sessions } = useQuery({ ...localSessionsQuery(useLiveStore()), enabled: false });
  return (
    <TasksScreen
      activeId={activeId}
      sessions={sessions?.filter(({ parentID }) => parentID === null)}
      titleOf={(session) => threadTitle(session, known)}
      onOpen={(session) => actions.openTarget({ kind: 'local', session })}
      onClose={closeAllChats}
    />
  );
}
