/*
 * Lays out what surrounds one chat: the context card, its files, dashboards and tasks in a column,
 * plus a ring that can stand elsewhere and open the card. Ring and card take their model from the
 * same hook, which resolves the workspace's choice to a catalog entry, so both measure against one
 * window. The chat comes in as a prop, and whether the card is open is kept in the column object
 * that both receive.
 */
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { FilesCard } from '../../library/files-card.tsx';
import { useSelected } from '../../state/observable.ts';
import { TasksCard } from '../../tasks/tasks-card.tsx';
import { type ActiveChat, sessionIdOf } from '../workspace/active-chat.ts';
import { useChatPanel } from '../workspace/chat-panel.tsx';
import { useWorkspace } from '../workspace/workspace-services.ts';
import { chosenModel } from '../workspace/workspace-start.ts';
import { ContextCard } from './context-card.tsx';
import { ContextRing } from './context-ring.tsx';
import { DashboardsCard } from './dashboards-card.tsx';
import type { ContextColumnState } from './use-context-column.ts';

interface ChatContextProps {
  readonly chat: ActiveChat;
  readonly column: ContextColumnState;
}

/** All that the chat works with. */
export function ContextColumn({ chat, column }: ChatContextProps) {
  const { connectors } = useWorkspace();
  const { views, searchable } = useSelected(connectors, (state) => state);
  const chatId = sessionIdOf(chat);
  return (
    <aside aria-label="Контекст" className="flex h-full flex-col gap-3 overflow-y-auto p-3 *:shrink-0">
      <ContextCard
        model={useChosenModel()}
        threadId={chatId}
        directory={chat.readOnly ? null : chat.directory}
        open={column.cardOpen}
        onOpenChange={column.setCardOpen}
        connectorName={(slug) => views.find((view) => view.slug === slug)?.name ?? slug}
        searchable={searchable}
      />
      <FilesCard chatId={chatId} />
      <ChatDashboards />
      <TasksCard chatId={chatId} />
    </aside>
  );
}

function ChatDashboards() {
  // The card hands back a whole dashboard while the panel opens one by its id, so the id is picked
  // out in between.
  const { shelf, open } = useChatPanel().dashboards;
  return <DashboardsCard dashboards={shelf} onOpen={({ artifactId }) => open(artifactId)} />;
}

export function ChatContextRing({ chat, column }: ChatContextProps) {
  return <ContextRing model={useChosenModel()} threadId={sessionIdOf(chat)} onOpen={column.openCard} />;
}

/**
 * The choice is only an id, so it is looked up among the loaded models. An id that isn't there
 * gives null, and the context card then draws nothing.
 */
function useChosenModel(): CatalogModel | null {
  const { open, start } = useWorkspace();
  const modelId = useSelected(open, (state) => state.modelId);
  const { models, catalog } = useSelected(start, (state) => state);
  const chosen = chosenModel(modelId, { models, catalog });
  return models.find(({ id }) => id === chosen) ?? null;
}
