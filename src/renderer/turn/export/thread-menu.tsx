import Copy from 'lucide-react/icons/copy';
import Download from 'lucide-react/icons/download';
import EllipsisVertical from 'lucide-react/icons/ellipsis-vertical';
import { useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../../kit/dropdown-menu.tsx';
import { type ComposeMarkdown, copyMarkdown, downloadMarkdown } from './save-markdown.ts';

interface ThreadMenuProps {
  readonly title: string;
  readonly composeMarkdown: ComposeMarkdown;
}

/** What can be done with a chat as a whole. */
export function ThreadMenu({ title, composeMarkdown }: ThreadMenuProps) {
  const [busy, setBusy] = useState(false);
  const run = async (action: Promise<void>) => {
    setBusy(true);
    await action;
    setBusy(false);
  };
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button size="icon" aria-label="Действия с чатом" className="text-muted-foreground data-[state=open]:bg-muted">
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
