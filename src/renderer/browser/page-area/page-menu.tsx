/*
 * Draws the menu for a right click in the page and carries out what is chosen there. Copying a
 * picture, and the key presses for cut and copy, go through `add` as input for the page, while
 * navigation, opening a link and pasting are asked of the bridge. A menu request decides which
 * entries appear: with no link, picture, selection or editable field, only back and reload are
 * left.
 */
import type { WebInput, WebViewNews } from '../../../platform/messages/web-view.ts';
import { refusal } from '../../../shared/result.ts';
import { copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import { ON_MAC } from '../../shortcuts/chords.ts';
import { BROWSER_OPEN_FAILED } from '../use-browser-thread.ts';

type MenuRequest = Extract<WebViewNews, { kind: 'menu' }>;

interface PageMenuProps {
  readonly sessionID: string;
  readonly tabId: string;
  readonly canGoBack: boolean;
  readonly request: MenuRequest;
  readonly add: (input: WebInput) => void;
  /** Gives the keyboard back to the page. */
  readonly onClose: () => void;
}

/** What a right click offers where the site has no menu of its own. */
export function PageMenu({ sessionID, tabId, canGoBack, request, add, onClose }: PageMenuProps) {
  const { x, y, editable, selection, picture, link } = request;
  // Cut and copy are typed into the page as key presses, so the page itself handles them. The
  // press must come before its release, the order in which `chord` lists them.
  const press = (letter: 'C' | 'X') => {
    for (const input of chord(letter)) add(input);
  };
  const { browser } = bridge();
  const navigate = (action: 'back' | 'reload') => void browser.navigate({ sessionID, tabId, action }).catch(() => {});
  const openLink = async (url: string) => {
    // A call that rejects becomes a refusal, so the check below tells of both kinds of failure in
    // one toast.
    const opened = await browser.open({ sessionID, url }).catch(() => refusal(BROWSER_OPEN_FAILED));
    if (!opened.ok) toast({ title: opened.reason });
  };
  return (
    <DropdownMenu open onOpenChange={(open) => !open && onClose()}>
      <DropdownMenuTrigger tabIndex={-1} aria-hidden="true" className="absolute size-0" style={{ left: x, top: y }} />
      <DropdownMenuContent
        align="start"
        onCloseAutoFocus={(event) => {
          // Keeps the menu from moving focus by itself when it closes, since `onClose` decides
          // where the keyboard goes. One closing can call `onClose` more than once, so it has to
          // bear repeats.
          event.preventDefault();
          onClose();
        }}
      >
        {link !== null && (
          <>
            <DropdownMenuItem onSelect={() => void openLink(link)}>Открыть ссылку в новой вкладке</DropdownMenuItem>
            <DropdownMenuItem onSelect={() => void copyToClipboard(link)}>Копировать адрес ссылки</DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
        {picture && (
          <>
            <DropdownMenuItem onSelect={() => add({ kind: 'copy-picture' })}>Копировать картинку</DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
        {editable && (
          <DropdownMenuItem disabled={!selection} onSelect={() => press('X')}>
            Вырезать
          </DropdownMenuItem>
        )}
        {(editable || selection) && (
          <DropdownMenuItem disabled={!selection} onSelect={() => press('C')}>
            Копировать
          </DropdownMenuItem>
        )}
        {editable && (
          <DropdownMenuItem
            onSelect={() => {
              // The page gets the keyboard back before the paste is asked for, not only once the
              // menu has closed.
              onClose();
              void browser.paste().catch(() => {});
            }}
          >
            Вставить
          </DropdownMenuItem>
        )}
        {(editable || selection) && <DropdownMenuSeparator />}
        <DropdownMenuItem disabled={!canGoBack} onSelect={() => navigate('back')}>
          Назад
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => navigate('reload')}>Обновить</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function chord(letter: 'C' | 'X'): WebInput[] {
  const held = { alt: false, control: !ON_MAC, meta: ON_MAC, shift: false };
  // `key` is lower case because shift isn't held, while `keyCode` is that of the capital: 'C'
  // gives 'c', 'KeyC' and 67, with meta held on a Mac and control elsewhere.
  const key = { key: letter.toLowerCase(), code: `Key${letter}`, keyCode: letter.charCodeAt(0) };
  const press = { kind: 'key', ...held, ...key, location: 0, repeat: false } as const;
  return [
    { ...press, type: 'down' },
    { ...press, type: 'up' },
  ];
}
