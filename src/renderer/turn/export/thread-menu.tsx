/*
 * Offers a chat's two exports, download and copy, in a dropdown. Either entry starts its export at
 * once and hands the promise to a shared runner, which disables both entries while it waits and
 * afterwards settles where the focus goes.
 */
import Copy from 'lucide-react/icons/copy';
import Download from 'lucide-react/icons/download';
import EllipsisVertical from 'lucide-react/icons/ellipsis-vertical';
import { useRef, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../../kit/dropdown-menu.tsx';
import { focusTaken } from '../../kit/focus-return.ts';
import { type ComposeMarkdown, copyMarkdown, downloadMarkdown } from './save-markdown.ts';

interface ThreadMenuProps {
  readonly title: string;
  readonly composeMarkdown: ComposeMarkdown;
}

/** What can be done with a chat as a whole. */
export function ThreadMenu({ title, composeMarkdown }: ThreadMenuProps) {
  const [busy, setBusy] = useState(false);
  // Kept for the focus alone: the trigger outlives the menu's entries, so it can take the focus
  // when they are gone.
  const button = useRef<HTMLButtonElement>(null);
  // The action is already under way when it arrives here. The flag is set before the first await,
  // so a menu opened again meanwhile shows both entries disabled.
  const run = async (action: Promise<void>) => {
    setBusy(true);
    await action;
    setBusy(false);
    // The dialog gives the focus back to the entry that opened it, which has gone by then.
    if (!focusTaken()) button.current?.focus();
  };
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          ref={button}
          size="icon"
          aria-label="Действия с чатом"
          className="text-muted-foreground data-[state=open]:bg-muted"
        >
          <EllipsisVertical aria-hidden="true" size={16} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem disabled={busy} onSelect={() => run(downloadMarkdown(title, composeMarkdown))}>
          <Download />
          Скачать как Markdown
        </DropdownMenuItem>
        <DropdownMenuItem disabled={busy} onSelect={() => run(copyMarkdown(composeMarkdown))}>
          <Copy />
          Копировать как Markdown
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
