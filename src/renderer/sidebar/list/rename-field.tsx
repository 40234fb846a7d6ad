import { useQueryClient } from '@tanstack/react-query';
import { useLayoutEffect, useRef } from 'react';
import { endOnKeys } from '../../kit/end-on-keys.ts';
import { type Renaming, useChatRows } from './chat-rows-store.ts';
import { renameChat } from './rename-chat.ts';

/** Lies over the chat's row, and goes with it: whoever writes goes on while the list is drawn anew. */
export function RenameField({ renaming }: { renaming: Renaming }) {
  const cache = useQueryClient();
  const rows = useChatRows();
  const field = useRef<HTMLInputElement>(null);
  const { session, title } = renaming;
  useLayoutEffect(() => field.current?.select(), []);

  /** Only the first ending counts. */
  const end = (written: string | null) => {
    if (rows.state.renaming !== renaming) return;
    rows.endRenaming();
    if (written !== null) void renameChat(cache, session, written);
  };
  const endOnLeave = ({ currentTarget }: { readonly currentTarget: HTMLInputElement }) => {
    // The window may have lost the focus, and the field still has it.
    if (document.activeElement === currentTarget) return;
    end(currentTarget.value === title ? null : currentTarget.value);
  };

  return (
    <input
      ref={field}
      data-row={session.id}
      data-names-chat
      aria-label="Название чата"
      defaultValue={title}
      onKeyDown={endOnKeys<HTMLInputElement>(
        ({ value }) => end(value),
        () => end(null),
      )}
      onBlur={endOnLeave}
      className="absolute top-[anchor(top,-6rem)] left-[anchor(left)] h-8 w-[anchor-size(width)] rounded-control border border-field-border bg-card px-2.25 text-small -outline-offset-1 outline-muted-foreground [position-anchor:--renamed-chat]"
    />
  );
}
