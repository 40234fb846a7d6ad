/*
 * Shows the search bar over a chat and hands what is typed there to the search in chat-search.ts.
 * ChatFind stays mounted, answers the chord and remembers the feed and where the focus came from;
 * FindBar exists only while open. Mounting it creates the search, typing and stepping drive it,
 * and its callback brings the counter text back. Unmounting disposes of the search, which also
 * removes the marks from the page.
 */
import type { LucideIcon } from 'lucide-react';
import ChevronDown from 'lucide-react/icons/chevron-down';
import ChevronUp from 'lucide-react/icons/chevron-up';
import X from 'lucide-react/icons/x';
import {
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { focusInBrowserPanel } from '../../browser/browser-panel-mark.ts';
import { Button } from '../../kit/button.tsx';
import { messageField } from '../../kit/focus-composer.ts';
import { focusOrigin } from '../../kit/focus-return.ts';
import { CHORDS } from '../../shortcuts/chords.ts';
import { modalOpen, useShortcut } from '../../shortcuts/use-shortcut.ts';
import { useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { withWholeThread } from '../feed/missing-messages.tsx';
import { drawInHurry } from '../feed/stretch-stage.ts';
import { type ChatSearch, createChatSearch } from './chat-search.ts';

const FIND_CHORDS = [CHORDS.findInChat];
const CHAT_BODY = '[data-chat-body]';
const FEED = '[data-feed]';
const COMPOSER_FIELD = '[data-composer-input]';
const SKILL_MENU = '[data-skill-menu]';

/** Finds a text in the open chat. */
export function ChatFind() {
  const place = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const [opened, setOpened] = useState<{ readonly feed: HTMLElement; readonly origin: HTMLElement | null } | null>(
    null,
  );

  useShortcut(FIND_CHORDS, () => {
    const feed = place.current?.closest(CHAT_BODY)?.querySelector<HTMLElement>(FEED);
    if (!feed || !usable(feed) || focusInBrowserPanel()) return;
    if (opened) {
      field.current?.focus();
      field.current?.select();
    } else {
      // The origin is read now, since the field takes the focus as soon as the bar is mounted.
      setOpened({ feed, origin: focusOrigin() });
    }
  });
  const close = () => {
    // Someone who has already put the focus elsewhere keeps it there.
    if (place.current?.contains(document.activeElement)) {
      const origin = opened?.origin;
      // The origin may have left the page meanwhile, or be the body, which is no place to type;
      // then the message field gets the focus.
      (origin?.isConnected && origin !== document.body ? origin : messageField())?.focus();
    }
    setOpened(null);
  };
  return (
    <div ref={place} className="pointer-events-none absolute inset-x-3 top-2 z-20 flex justify-end">
      {opened && <FindBar feed={opened.feed} field={field} onClose={close} />}
    </div>
  );
}

/** Not hidden by another state of the window, nor under something. */
const usable = (feed: Element) => feed.checkVisibility({ visibilityProperty: true }) && !feed.closest('[inert]');

interface FindBarProps {
  readonly feed: HTMLElement;
  readonly field: RefObject<HTMLInputElement | null>;
  readonly onClose: () => void;
}

function FindBar({ feed, field, onClose }: FindBarProps) {
  const bar = useRef<HTMLElement>(null);
  const { thread } = useThreadRuntime();
  const [query, setQuery] = useState('');
  const [counter, setCounter] = useState('');
  const search = useRef<ChatSearch>(null);

  // Comes before the passive effects below, so the search already watches the feed when they run.
  useLayoutEffect(() => {
    // The callback is called once already while the search is created, with 0 and -1, so the
    // counter starts as 0 из 0.
    const begun = createChatSearch(feed, (total, index) => setCounter(counterText(total, index)));
    search.current = begun;
    return begun.dispose;
  }, [feed]);
  // What isn't in the page can't be found.
  useEffect(drawInHurry, []);
  // The void drops what the call returns, as React takes a returned value for the cleanup.
  useEffect(() => void withWholeThread(thread, () => {}), [thread]);

  // Registered once, the listener still reaches the onClose of the latest render, and with it the
  // current origin.
  const onEscape = useEffectEvent((event: globalThis.KeyboardEvent) => {
    const { key, target, isComposing } = event;
    // While text is being composed, Escape belongs to the input method.
    if (key !== 'Escape' || isComposing || !usable(feed) || modalOpen() || !(target instanceof Element)) return;
    // With a skill menu in the page, Escape in the message field is left to it.
    const isWriting = target.matches(COMPOSER_FIELD) && !document.querySelector(SKILL_MENU);
    // From the body, the feed, the bar or the message field Escape closes the search; anywhere
    // else it is left alone.
    if (target !== document.body && !feed.contains(target) && !bar.current?.contains(target) && !isWriting) return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
  });
  useEffect(() => {
    // Before anything else that Escape may mean there.
    const listener = (event: globalThis.KeyboardEvent) => onEscape(event);
    addEventListener('keydown', listener, { capture: true });
    return () => removeEventListener('keydown', listener, { capture: true });
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    search.current?.step(event.shiftKey ? -1 : 1);
  };
  return (
    <search
      ref={bar}
      aria-label="Поиск в чате"
      className="pointer-events-auto flex h-11 w-84 max-w-full animate-appear items-center rounded-card border border-border bg-card pr-1.5 pl-3.5 shadow-floating transition-colors has-[input:focus]:border-field-border"
    >
      <input
        ref={field}
        // biome-ignore lint/a11y/noAutofocus: whoever opens it types next
        autoFocus
        aria-label="Найти в чате"
        placeholder="Найти в чате"
        value={query}
        onChange={({ target }) => {
          setQuery(target.value);
          search.current?.seek(target.value);
        }}
        onKeyDown={onKeyDown}
        className="min-w-0 flex-1 bg-transparent outline-none placeholder:text-placeholder"
      />
      {query !== '' && (
        <span
          role="status"
          data-find-counter=""
          className="shrink-0 px-2 text-small text-muted-foreground tabular-nums whitespace-nowrap"
        >
          {counter}
        </span>
      )}
      <BarButton label="Предыдущее совпадение" icon={ChevronUp} onClick={() => search.current?.step(-1)} />
      <BarButton label="Следующее совпадение" icon={ChevronDown} onClick={() => search.current?.step(1)} />
      <BarButton label="Закрыть поиск" icon={X} onClick={onClose} />
    </search>
  );
}

/**
 * The index counts from 0 and is -1 without matches: index 0 of 3 gives 1 из 3, and -1 of 0 gives
 * 0 из 0.
 */
const counterText = (total: number, current: number) => `${current + 1} из ${total}`;

interface BarButtonProps {
  readonly label: string;
  readonly icon: LucideIcon;
  readonly onClick: () => void;
}

/** A press on it leaves the focus in the field. */
function BarButton({ label, icon: Icon, onClick }: BarButtonProps) {
  // Preventing the default of the mouse press stops the focus from moving; the click still comes.
  return (
    <Button
      size="icon"
      aria-label={label}
      title={label}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      <Icon aria-hidden="true" size={16} />
    </Button>
  );
}
