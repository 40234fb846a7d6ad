/*
 * Draws a button with the short name of a chat's folder, and a menu to reveal it, copy its path or
 * change it. The component keeps only the list of recent folders, which it reads when the menu
 * opens; the folder itself belongs to the parent, which learns of a choice through onChange.
 * Revealing and copying run outside the component and report by toast, so their callers needn't
 * wait for them.
 */
import Folder from 'lucide-react/icons/folder';
import { useState } from 'react';
import { shownName } from '../../../../shared/hidden-characters.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import { Button } from '../../../kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../../kit/dropdown-menu.tsx';
import { returnToComposer } from '../../../kit/focus-composer.ts';
import { toast } from '../../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import { readRecentFolders } from '../actions/recent-folders.ts';
import type { ActiveChat } from '../active-chat.ts';

const LOCKED_HINT =
  'Этот чат создан до обновления и работает в выбранной тогда папке. Сменить её нельзя — начните новый чат.';
/**
 * Used both as the visible text and at the start of the spoken label, so that the two agree.
 */
const NO_FOLDER_LABEL = 'Нет папки';

interface FolderChipProps extends Pick<ActiveChat, 'workingDirectory' | 'directory' | 'legacy'> {
  /** To one that was used before, or to one that the person is asked for. */
  readonly onChange: (folder: string | null) => void;
}

/** Shows in which folder a chat works, and offers others. */
export function FolderChip({ workingDirectory: folder, directory, legacy: locked, onChange }: FolderChipProps) {
  /** Where the assistant puts new files: without a chosen folder, that is the chat's own, which a draft hasn't yet. */
  const place = folder ?? directory;
  // Empty until the menu is first opened. An empty list also decides the form of the menu: a plain
  // entry that goes straight to onChange(null), instead of a submenu.
  const [recent, setRecent] = useState<readonly string[]>([]);
  // A locked chat gets an empty list, which leads to that plain entry, the one that can be
  // disabled. The chat's present folder is left out, since choosing it would change nothing.
  const readRecent = () => setRecent(locked ? [] : readRecentFolders().filter((known) => known !== folder));
  // Goes by the chosen folder and not by `place`: a chat that works in its own directory can be
  // revealed, yet is still offered a first choice.
  const changeLabel = folder === null ? 'Выбрать папку…' : 'Сменить папку…';
  // A narrow container hides the chip's text and leaves the icon, so the title and the spoken
  // label have to carry the full path.
  return (
    <DropdownMenu onOpenChange={(open) => open && readRecent()}>
      <DropdownMenuTrigger asChild>
        <Button
          size="small"
          title={folder === null ? undefined : shownName(folder)}
          // Whoever speaks to the computer says what stands on it.
          aria-label={
            folder === null ? `${NO_FOLDER_LABEL}. Рабочая папка не выбрана` : `Рабочая папка: ${shownName(folder)}`
          }
          className="h-7 max-w-48 min-w-[calc-size(max-content,min(size,8.5rem))] shrink gap-1.5 rounded-full px-2.5 text-caption text-muted-foreground hover:text-foreground data-[state=open]:bg-muted"
        >
          <Folder aria-hidden="true" size={14} className="shrink-0" />
          <span className="truncate @max-md:hidden">{chipLabel(folder)}</span>
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" onCloseAutoFocus={returnToComposer}>
        {place !== '' && (
          <>
            <DropdownMenuItem onSelect={() => void reveal(place)}>Показать в файловом менеджере</DropdownMenuItem>
            <DropdownMenuSeparator />
            <DropdownMenuItem onSelect={() => void copyPath(place)}>Скопировать путь</DropdownMenuItem>
          </>
        )}
        {recent.length === 0 ? (
          <DropdownMenuItem disabled={locked} onSelect={() => onChange(null)}>
            {changeLabel}
          </DropdownMenuItem>
        ) : (
          <DropdownMenuSub>
            <DropdownMenuSubTrigger>{changeLabel}</DropdownMenuSubTrigger>
            <DropdownMenuSubContent className="max-w-80">
              {recent.map((known) => (
                <DropdownMenuItem key={known} title={shownName(known)} onSelect={() => onChange(known)}>
                  <Folder />
                  <span className="truncate">{chipLabel(known)}</span>
                </DropdownMenuItem>
              ))}
              <DropdownMenuSeparator />
              <DropdownMenuItem onSelect={() => onChange(null)}>Выбрать другую…</DropdownMenuItem>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
        )}
        {locked && (
          <>
            <DropdownMenuSeparator />
            <p className="max-w-72 px-2.5 py-1.5 text-caption text-muted-foreground">{LOCKED_HINT}</p>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Gives the last part of a path that isn't empty, with either kind of slash: '/work/letters/'
 * splits into '', 'work', 'letters', '' and gives 'letters'. A bare '/' has only empty parts and
 * is shown as it is.
 */
function chipLabel(folder: string | null): string {
  if (folder === null) return NO_FOLDER_LABEL;
  return shownName(folder.split(/[\\/]/).findLast(Boolean) ?? folder);
}

/**
 * A call that throws is turned into a refusal as well, so one check covers both ways to fail.
 */
async function reveal(folder: string): Promise<void> {
  const shown = await bridge().chat.revealPath(folder).catch(refusalOf);
  if (!shown.ok) toast({ variant: 'destructive', title: 'Не удалось открыть папку', description: shown.reason });
}

/**
 * The clipboard gets the path exactly as it is, while the toast shows it through shownName.
 * Writing can be rejected, for instance when the page has no focus.
 */
async function copyPath(folder: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(folder);
    toast({ title: 'Путь скопирован', description: shownName(folder) });
  } catch (error) {
    toast({ variant: 'destructive', title: 'Не удалось скопировать путь', description: messageOf(error) });
  }
}
