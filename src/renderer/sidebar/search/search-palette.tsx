/*
 * Shows a dialog that searches chats while the person types and opens the chosen one, or begins a
 * new chat. Whether it is open is kept in a module-level observable, so code outside the component
 * tree can open or close it. The text lives in the dialog's component and goes down to the list
 * trimmed. There, titles already known are matched at once, while the server's titles and the
 * transcript hits are asked for with a delayed copy of the text. A choice travels back up through
 * a wrapper that closes the palette before it acts.
 */
import { useQuery } from '@tanstack/react-query';
import Plus from 'lucide-react/icons/plus';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { Command, CommandGroup, CommandInput, CommandItem, CommandList, CommandSeparator } from '../../kit/command.tsx';
import { Dialog, DialogContent, DialogTitle } from '../../kit/dialog.tsx';
import { returnToComposer } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { useLiveStore } from '../../live/live-provider.tsx';
import { CHORDS } from '../../shortcuts/chords.ts';
import { useShortcut } from '../../shortcuts/use-shortcut.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import { SEARCH_DELAY_MS, useDelayed } from '../../state/use-delayed.ts';
import { localSessionsQuery, rootSessions } from '../queries/local-sessions.ts';
import { useFirstWords } from '../rows/first-words.ts';
import { type OpenTarget, openTargetOf } from '../rows/sidebar-row.ts';
import { REMOTE_UNTITLED, threadTitle } from '../rows/thread-titles.ts';
import { ChatItem, HitItem } from './palette-items.tsx';
import { useKnownChats, useServerTitles, useTranscripts } from './palette-queries.ts';
import { firstMatches, mergeTitleMatches, titleMatcher } from './title-search.ts';

/** Marks the palette in the page, for the keys that act over it. */
export const SEARCH_PALETTE_MARK = 'data-search-palette';

/**
 * Caps the list shown before anything is typed; it is cut from the front of the loaded chats, in
 * the order they come in.
 */
const RECENT_LIMIT = 8;
/**
 * Caps the matches among known titles only; rows that the server adds are joined on after this
 * cut.
 */
const LOCAL_MATCH_LIMIT = 25;

const palette = createObservable({ open: false });

export const openSearchPalette = () => palette.set({ open: true });
export const closeSearchPalette = () => palette.set({ open: false });
/**
 * Reads the state at the moment of the call, so the same shortcut closes a palette that was opened
 * by other means.
 */
const toggleSearchPalette = () => palette.set({ open: !palette.state.open });

interface SearchPaletteProps {
  readonly engineReady: boolean;
  readonly onOpen: (target: OpenTarget) => void;
  /** The text goes to what the person has written for their next chat. */
  readonly onNewChat: (text: string) => void;
}

/** Finds a chat by its title or by what was said in it, wherever one is. */
export function SearchPalette(props: SearchPaletteProps) {
  const open = useSelected(palette, (state) => state.open);
  useShortcut([CHORDS.search], toggleSearchPalette, { over: [SEARCH_PALETTE_MARK] });
  // The open flag outlives the component, so unmounting resets it. Without this, a later mount
  // would show the palette open straight away.
  useEffect(() => closeSearchPalette, []);
  // The dialog's component is mounted only while open, so the query, the choice flag and the focus
  // answer below start anew with each opening.
  return open && <OpenPalette {...props} />;
}

function OpenPalette({ onOpen, onNewChat, ...props }: SearchPaletteProps) {
  // Kept here rather than beside the input because the Escape handler must be able to read and
  // clear it.
  const [query, setQuery] = useState('');
  // A ref, since it is read when the dialog gives the focus back and changing it needs no render.
  const wasChosen = useRef(false);
  // Asked once, in the initializer of the first render, before the dialog has moved the focus into
  // itself. Asked any later, the answer would be about the palette and not about where the person
  // came from.
  const [fromNowhere] = useState(() => !focusTaken());
  // Wraps a callback so that choosing marks the choice, closes the palette and then acts, in that
  // order. The mark must come before the close, because the focus handler reads it to tell a
  // choice from a dismissal.
  const choosing =
    <Choice,>(act: (choice: Choice) => void) =>
    (choice: Choice) => {
      wasChosen.current = true;
      closeSearchPalette();
      act(choice);
    };
  return (
    <Dialog open onOpenChange={closeSearchPalette}>
      <DialogContent
        showCloseButton={false}
        aria-describedby={undefined}
        onEscapeKeyDown={(event) => {
          // Escape works in two steps: with "abc" in the field the first press is kept from
          // closing the dialog and empties the text, and the second closes it. The untrimmed text
          // is tested, so a field holding just spaces is cleared first, too.
          if (query === '') return;
          event.preventDefault();
          setQuery('');
        }}
        onCloseAutoFocus={(event) => {
          // After a choice, or when nothing held the focus at opening, the composer gets it. In
          // the remaining case the event is left alone and the dialog's own return of the focus
          // applies.
          if (wasChosen.current || fromNowhere) returnToComposer(event);
        }}
        // What is found changes its height: its upper end stays where it is.
        className="mt-[10vh] max-w-160 gap-0 p-0"
        {...{ [SEARCH_PALETTE_MARK]: '' }}
      >
        <DialogTitle className="sr-only">Поиск по чатам</DialogTitle>
        <PaletteBody
          {...props}
          query={query}
          onQueryChange={setQuery}
          onOpen={choosing(onOpen)}
          onNewChat={choosing(onNewChat)}
        />
      </DialogContent>
    </Dialog>
  );
}

/**
 * The query here is the raw text of the field; the list gets the trimmed form instead.
 */
interface PaletteBodyProps extends SearchPaletteProps {
  readonly query: string;
  readonly onQueryChange: (query: string) => void;
}

function PaletteBody({ query, onQueryChange, ...props }: PaletteBodyProps) {
  // Trimmed for searching only. The input keeps the raw text, or a space typed between two words
  // would vanish as soon as it was entered.
  const typed = query.trim();
  // The command menu's own filter is off because the rows were matched before they reach it;
  // filtering again by item value could hide hits that the server found by their content.
  return (
    <Command shouldFilter={false} vimBindings={false} label="Поиск по чатам">
      <CommandInput placeholder="Найти чат или фразу из переписки" value={query} onValueChange={onQueryChange} />
      <PaletteList {...props} typed={typed} />
    </Command>
  );
}

/**
 * One shared empty list. A literal in the default below would be a new array on each render and
 * would look like a change to the hooks that receive it.
 */
const NO_SESSIONS: readonly LocalSession[] = [];

function PaletteList({ typed, engineReady, onOpen, onNewChat }: SearchPaletteProps & { readonly typed: string }) {
  // Lags behind what is typed, so the two server searches don't start on every key press. The
  // known titles are matched with the undelayed text further down.
  const settled = useDelayed(typed, SEARCH_DELAY_MS);
  const sessions = { ...localSessionsQuery(useLiveStore()), select: rootSessions };
  // Stays idle until the engine is ready; until data arrives the shared empty list stands in, and
  // the rest of the palette works without local sessions.
  const { data: local = NO_SESSIONS } = useQuery({ ...sessions, enabled: engineReady });
  const { known: firstWords } = useFirstWords();
  const titles = useServerTitles(settled, local);
  const transcripts = useTranscripts(settled);
  // Must follow the title search, since its failure flag decides, together with the local
  // sessions, what this hook is given to work with.
  const { loaded, searchable } = useKnownChats(local, titles.failed);
  // Matching reruns only when the text or the searchable chats change, not when a server answer
  // alone causes a render. For an empty text the matcher refuses every title, so the result is
  // empty.
  const matches = useMemo(() => {
    const isMatch = titleMatcher(typed);
    return firstMatches(searchable, ({ title }) => isMatch(title), LOCAL_MATCH_LIMIT);
  }, [searchable, typed]);

  // This early return stands after the hooks on purpose: React needs them called in the same order
  // whether or not there is text.
  if (typed === '') {
    return (
      <CommandList>
        <CommandGroup>
          <NewChatItem value="new-chat" onSelect={() => onNewChat('')}>
            Новый чат
          </NewChatItem>
        </CommandGroup>
        {loaded.length > 0 && (
          <CommandGroup heading="Недавние">
            {loaded.slice(0, RECENT_LIMIT).map((row) => (
              <ChatItem key={row.id} row={row} onSelect={() => onOpen(openTargetOf(row))} />
            ))}
          </CommandGroup>
        )}
      </CommandList>
    );
  }

  // True between a key press and the delayed copy catching up: with "отчёт" typed and "отч"
  // settled, whatever the server has answered belongs to the older text.
  const isSettling = typed !== settled;
  // Besides dimming, the two flags choose the note for an empty result: nothing is declared
  // missing until both searches are fresh for the current text.
  const titlesStale = isSettling || !titles.fresh;
  const transcriptsStale = isSettling || !transcripts.fresh;
  // Known matches come first and keep their places when the server answers. The index therefore
  // tells the two apart: with 3 matches and 2 rows added by the server, indexes 3 and 4 are dimmed
  // while stale, and 0 to 2 never are.
  const rows = mergeTitleMatches(matches, titles.rows);
  const { outcome } = transcripts;
  // An offline or failed search counts as no hits here and gets a note of its own below, so title
  // matches stay usable.
  const hits = outcome.kind === 'hits' ? outcome.hits : [];

  return (
    <CommandList>
      {rows.length > 0 && (
        <CommandGroup heading="Чаты">
          {rows.map((row, index) => (
            <ChatItem
              key={row.id}
              row={row}
              dimmed={titlesStale && index >= matches.length}
              onSelect={() => onOpen(openTargetOf(row))}
            />
          ))}
        </CommandGroup>
      )}
      {hits.length > 0 && (
        <>
          {rows.length > 0 && <CommandSeparator alwaysRender />}
          <CommandGroup heading="Найдено в переписке" className={transcriptsStale ? 'opacity-50' : ''}>
            {hits.map((hit) => {
              // A hit in a chat that is also held locally is shown and opened as the local one;
              // otherwise it is opened by its thread id as a remote chat.
              const session = local.find(({ id }) => id === hit.thread_id);
              // The local title wins over the one the server sent, and a remote chat without a
              // title falls back to a fixed name. The same title is passed on when a remote chat
              // is opened.
              const title = session ? threadTitle(session, firstWords) : (hit.thread_title ?? REMOTE_UNTITLED);
              return (
                <HitItem
                  key={hit.message_id}
                  hit={hit}
                  title={title}
                  local={session !== undefined}
                  onSelect={() =>
                    onOpen(session ? { kind: 'local', session } : { kind: 'remote', id: hit.thread_id, title })
                  }
                />
              );
            })}
          </CommandGroup>
        </>
      )}
      {outcome.kind === 'offline' && <Note>Поиск по переписке недоступен без связи с сервером</Note>}
      {outcome.kind === 'failed' && <Note>Не удалось выполнить поиск по переписке</Note>}
      {rows.length === 0 && hits.length === 0 && (
        <>
          <Note>
            {titlesStale || transcriptsStale ? (
              <span className="inline-block animate-late">Ищу…</span>
            ) : (
              `Ничего не найдено по «${typed}»`
            )}
          </Note>
          <CommandGroup>
            <NewChatItem value="new-chat-with-query" onSelect={() => onNewChat(typed)}>
              Начать новый чат с этим запросом
            </NewChatItem>
          </CommandGroup>
        </>
      )}
    </CommandList>
  );
}

interface NewChatItemProps {
  /**
   * Given explicitly so that the menu knows the item by a fixed value and not by its visible text.
   */
  readonly value: string;
  readonly onSelect: () => void;
  readonly children: ReactNode;
}

function NewChatItem({ children, ...props }: NewChatItemProps) {
  return (
    <CommandItem {...props}>
      <Plus aria-hidden="true" />
      {children}
    </CommandItem>
  );
}

/**
 * The status role lets screen readers announce a changed note without moving the focus.
 */
function Note({ children }: { readonly children: ReactNode }) {
  return (
    <p role="status" className="px-2.5 py-2 text-small wrap-anywhere text-muted-foreground">
      {children}
    </p>
  );
}
