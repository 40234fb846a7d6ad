import { bridge } from '../../../page-bridge.ts';
import { useThreadRuntime } from '../../../thread-runtime/use-thread.ts';
import { threadMarkdown } from '../../../turn/export/thread-markdown.ts';
import { ThreadMenu } from '../../../turn/export/thread-menu.tsx';
import type { ActiveChat } from '../active-chat.ts';
import { useWorkspace } from '../workspace-services.ts';

/** The menu of the open chat. Its text is made of the whole history, however much of it is shown. */
export function ChatMenu({ chat, title }: { readonly chat: ActiveChat; readonly title: string }) {
  const { start, connectors } = useWorkspace();
  const { thread } = useThreadRuntime();
  const { id: sessionID, directory, readOnly } = chat;
  const composeMarkdown = async () => {
    const { running } = thread.state;
    const api = bridge().chat;
    const history = await (readOnly ? api.remoteMessages(sessionID) : api.loadMessages({ sessionID, directory }));
    if (!history.ok) return null;
    return threadMarkdown({
      title,
      raw: history.value,
      modelNames: new Map(start.state.models.map(({ id, name }) => [id, name])),
      connectors: connectors.state.views,
      exportedAt: Date.now(),
      running,
    });
  };
  return <ThreadMenu title={title} composeMarkdown={composeMarkdown} />;
}
