import type { EngineMessage } from '../../../../shared/engine-session.ts';
import { bridge } from '../../../page-bridge.ts';
import { threadMarkdown } from '../../../turn/export/thread-markdown.ts';
import { latestTurnEntries, splitUnfinishedTurn } from '../../../turn/messages/latest-turn.ts';
import type { ActiveChat } from '../active-chat.ts';
import type { WorkspaceServices } from '../workspace-services.ts';

interface SavedChat extends Pick<ActiveChat, 'id' | 'directory' | 'readOnly'> {
  readonly title: string;
  /** An answer is being written. */
  readonly running: boolean;
}

/** A chat as people save it, from its whole history, whether it is open or not; null when that can't be read. */
export async function chatMarkdown(
  { start, connectors }: Pick<WorkspaceServices, 'start' | 'connectors'>,
  { id: sessionID, directory, readOnly, title, running }: SavedChat,
): Promise<string | null> {
  const { chat } = bridge();
  const history = await (readOnly ? chat.remoteMessages(sessionID) : chat.loadMessages({ sessionID, directory }));
  if (!history.ok) return null;
  return threadMarkdown({
    title,
    raw: history.value,
    modelNames: new Map(start.state.models.map(({ id, name }) => [id, name])),
    connectors: connectors.state.views,
    exportedAt: Date.now(),
    running: readOnly ? mayGoOn(history.value) : running,
  });
}

/** On another device an answer may still be under way: nobody here can tell one that has broken off. */
const mayGoOn = (history: readonly EngineMessage[]) =>
  latestTurnEntries(history).length === 0 || splitUnfinishedTurn(history) !== null;
