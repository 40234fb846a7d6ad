import { useState } from 'react';
import { toast } from '../../../kit/toast-store.ts';
import type { WorkspaceStart } from '../workspace-start.ts';
import { useFileDecisionNotices } from './file-decision-notices.ts';
import { useKeptDraftNotices } from './kept-draft-notices.ts';
import { useServerNotices } from './server-notices.ts';
import { useTaskNotices } from './use-task-notices.ts';

/** Tells of what happens out of the person's sight: at the server, and in chats that aren't open. */
export function useNotices(start: WorkspaceStart): void {
  const [openChat] = useState(() => async (chatId: string) => {
    const opened = await start.openChat(chatId).catch(() => false);
    if (!opened) toast({ variant: 'destructive', title: 'Не удалось открыть чат' });
  });
  useTaskNotices(openChat);
  useFileDecisionNotices(openChat);
  useKeptDraftNotices();
  useServerNotices();
}
