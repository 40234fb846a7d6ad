import ArrowLeft from 'lucide-react/icons/arrow-left';
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Button } from '../kit/button.tsx';
import { focusComposer } from '../kit/focus-composer.ts';
import { focusOrigin, focusTaken } from '../kit/focus-return.ts';
import { useKeptFocus } from '../kit/use-kept-focus.ts';
import { useKeyPress } from '../kit/use-key-press.ts';
import { modalOpen } from '../shortcuts/use-shortcut.ts';

interface CoverScreenProps {
  readonly title: string;
  /** Before the title. */
  readonly icon?: ReactNode;
  /** The chat under it; null while that is none that others know. */
  readonly activeId: string | null;
  readonly onClose: () => void;
  /** Whether Escape has ended something on the screen itself, which stays then. */
  readonly onEscape?: () => boolean;
  /** At the right of the title, where it moves nothing. */
  readonly notice?: ReactNode;
  /** There is no list: the notice stands in its place. */
  readonly isUnread?: boolean;
  readonly action?: ReactNode;
  /** Search and choices, which stay while the list is scrolled. */
  readonly head: ReactNode;
  readonly children: ReactNode;
}

/** A screen over the chat, with a list that is searched. Escape leads back to the chat. */
export function CoverScreen(props: CoverScreenProps) {
  const { title, icon, activeId, onClose, onEscape, notice, isUnread = false, action, head, children } = props;
  const screen = useRef<HTMLElement>(null);
  const leave = useLeaving(onClose);
  useKeptFocus(screen, 'input');

  // Who sends a first message and comes here gets its chat's id meanwhile: that is no other chat.
  const seen = useRef(activeId);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (seen.current !== null && seen.current !== activeId) close();
    seen.current = activeId;
  }, [activeId]);

  useKeyPress((event) => {
    const { key, target } = event;
    const isElsewhere = target instanceof Element && target !== document.body && !screen.current?.contains(target);
    if (key !== 'Escape' || event.defaultPrevented || isElsewhere || modalOpen()) return;
    event.preventDefault();
    if (!onEscape?.()) leave();
  });

  return (
    <main ref={screen} aria-label={title} className="flex min-h-0 flex-1 flex-col">
      <header className="flex h-12 shrink-0 items-center gap-2 pr-[calc(0.75rem+var(--header-controls-inset))] pl-[max(0.75rem,calc(0.5rem+var(--sidebar-toggle-inset)))]">
        <Button size="small" onClick={leave}>
          <ArrowLeft aria-hidden="true" size={16} />
          Назад
        </Button>
        {icon}
        <h1 className="truncate font-medium">{title}</h1>
        <div className="ml-auto truncate text-small">{!isUnread && notice}</div>
        {action}
      </header>
      <div className="mx-auto flex w-full max-w-column flex-wrap items-center gap-3 px-5 py-3 *:first:min-w-48">
        {head}
      </div>
      <div data-cover-list className="min-h-0 flex-1 overflow-y-auto mask-y-from-[calc(100%-0.5rem)] py-2">
        <div className="mx-auto w-full max-w-column px-5 pb-6">
          {isUnread && notice}
          {children}
        </div>
      </div>
    </main>
  );
}

/** Closes the screen and gives the focus back to what had it before. */
function useLeaving(onClose: () => void): () => void {
  const [origin] = useState(focusOrigin);
  return () => {
    onClose();
    // The chat can't take the focus before the screen is gone.
    setTimeout(() => {
      if (focusTaken()) return;
      if (origin?.isConnected && !origin.closest('[inert]')) origin.focus();
      if (!focusTaken()) focusComposer();
    });
  };
}
