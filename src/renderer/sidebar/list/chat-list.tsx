/*
 * Draws the device's chats as one list, with a notice when it is empty and a retry when it can't
 * be read. Sessions come from a query that waits for the engine, and its `select` turns them into
 * rows. The entry row is worked out on each render from `reached`, the open chat and the first
 * row, while the arrows move the browser's focus directly over the list's buttons.
 */
import { useQuery } from '@tanstack/react-query';
import { type FocusEvent, type KeyboardEvent, useCallback, useState } from 'react';
import type { LocalSession } from '../../../shared/chat-session.ts';
import { Button } from '../../kit/button.tsx';
import { moveActiveIndex } from '../../kit/move-active-index.ts';
import { useLiveStore } from '../../live/live-provider.tsx';
import { localSessionsQuery } from '../queries/local-sessions.ts';
import { useFirstWords } from '../rows/first-words.ts';
import { mergeThreadRows } from '../rows/merge-thread-rows.ts';
import type { ChatTarget } from '../rows/sidebar-row.ts';
import { ChatRow } from './chat-row.tsx';

interface ChatListProps {
  readonly activeId: string | null;
  readonly engineReady: boolean;
  readonly onOpen: (target: ChatTarget) => void;
}

/** The chats of this device. Tab enters the list at the open one, the arrows go on from there. */
export function ChatList({ activeId, engineReady, onOpen }: ChatListProps) {
  const { rows, failed, reread } = useChatRows(engineReady);
  const [reached, setReached] = useState<string | null>(null);
  const isListed = (id: string | null) => rows?.some((row) => row.id === id);
  // Ids that aren't listed are skipped. With `reached` null and chat b open, b is the entry; if b
  // isn't listed either, the first row is.
  const entry = [reached, activeId].find(isListed) ?? rows?.[0]?.id;

  // Blur bubbles in React, so a move from row to row arrives here too and must not reset
  // `reached`. When focus goes to nothing, `relatedTarget` is null and counts as outside.
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget)) setReached(null);
  };

  return (
    <nav aria-label="Чаты" className="min-h-0 flex-1 scroll-py-2 overflow-y-auto mask-y-from-[calc(100%-0.5rem)] p-2">
      <ul onKeyDown={moveFocus} onBlur={leave}>
        {rows?.map((row) => (
          <ChatRow
            key={row.id}
            row={row}
            open={row.id === activeId}
            entry={row.id === entry}
            onOpen={onOpen}
            onReach={setReached}
          />
        ))}
      </ul>
      {rows?.length === 0 && <p className="px-2.5 py-1.5 text-small text-muted-foreground">Здесь появятся ваши чаты</p>}
      {failed && (
        <div role="alert" className="flex flex-col items-start gap-2 px-2.5 py-1.5 text-small">
          Не удалось прочитать чаты
          <Button look="outline" size="small" onClick={reread}>
            Повторить
          </Button>
        </div>
      )}
    </nav>
  );
}

/** A row stays the same object as long as it says the same. */
function useChatRows(engineReady: boolean) {
  const { known: firstWords } = useFirstWords();
  // Query runs `select` again when the function changes, so its identity is kept until the first
  // words change.
  const select = useCallback(
    (sessions: readonly LocalSession[]) => {
      const local = sessions.filter(({ parentID }) => parentID === null);
      return mergeThreadRows({ server: [], serverComplete: true, local, firstWords });
    },
    [firstWords],
  );
  const listed = useQuery({ ...localSessionsQuery(useLiveStore()), enabled: engineReady, select });
  // `isLoadingError` tells of a failed first load; when a later read fails, the rows stay and no
  // alert shows.
  return { rows: listed.data, failed: listed.isLoadingError, reread: () => void listed.refetch() };
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll('button')];
  const index = rows.findIndex((row) => row.matches(':focus'));
  const wanted = moveActiveIndex(index, event.key, rows.length);
  // Keys that move nothing keep their usual effect in the browser.
  if (wanted === null) return;
  event.preventDefault();
  rows[wanted]?.focus();
}
