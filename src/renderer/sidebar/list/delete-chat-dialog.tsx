/*
 * Asks for confirmation before a chat is deleted. On a yes the dialog is dismissed, the deletion
 * starts and the caller is told at once, so the person can leave the chat before the outcome is
 * known. A deletion that doesn't succeed shows up later, as a toast with its reason.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { focusTaken } from '../../kit/focus-return.ts';
import { toast } from '../../kit/toast-store.ts';
import { useLiveStore } from '../../live/live-provider.tsx';
import { deleteThread } from '../edits/delete-thread.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { useChatRows } from './chat-rows-store.ts';
import type { RowFocus } from './row-focus.ts';

interface DeleteChatDialogProps {
  readonly row: SidebarRow;
  readonly focus: RowFocus;
  /** The chat is on its way out. */
  readonly onDelete: (row: SidebarRow) => void;
}

export function DeleteChatDialog({ row, focus, onDelete }: DeleteChatDialogProps) {
  const cache = useQueryClient();
  const live = useLiveStore();
  const rows = useChatRows();
  // Taken once, on the first render, while the row still has its place: placeAt remembers the
  // order of that moment, which is how a neighbour can be found after the row has gone.
  const [returnFocus] = useState(() => focus.placeAt(row.id));

  const remove = async () => {
    rows.endDeleting();
    const deleting = deleteThread(cache, live, row);
    onDelete(row);
    const deleted = await deleting;
    if (!deleted.ok) toast({ variant: 'destructive', title: 'Не удалось удалить чат', description: deleted.reason });
  };
  return (
    <ConfirmDialog
      title="Удалить чат?"
      subject={`«${row.title}»`}
      body="Действие необратимо."
      confirmLabel="Удалить"
      cancelLabel="Отмена"
      destructive
      busy={false}
      onConfirm={() => void remove()}
      onCancel={rows.endDeleting}
      returnFocus={() => focusTaken() || returnFocus()}
    />
  );
}
