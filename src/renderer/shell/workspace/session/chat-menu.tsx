/*
 * Joins the export menu to the open chat by giving it a function that composes the Markdown on
 * demand.
 */
import { useThreadRuntime } from '../../../thread-runtime/use-thread.ts';
import { ThreadMenu } from '../../../turn/export/thread-menu.tsx';
import type { ActiveChat } from '../active-chat.ts';
import { useWorkspace } from '../workspace-services.ts';
import { chatMarkdown } from './chat-markdown.ts';

/** The menu of the open chat. */
export function ChatMenu({ chat, title }: { readonly chat: ActiveChat; readonly title: string }) {
  const workspace = useWorkspace();
  const { thread } = useThreadRuntime();
  // `running` is read at the call, so an answer begun since the last render counts.
  const composeMarkdown = () => chatMarkdown(workspace, { ...chat, title, running: thread.state.running });
  return <ThreadMenu title={title} composeMarkdown={composeMarkdown} />;
}
