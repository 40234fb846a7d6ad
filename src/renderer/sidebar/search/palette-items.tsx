/*
 * Draws the two kinds of results in the search palette: a chat, and a message found inside a chat.
 * Both share one headline with an icon, a title, an archive badge and a time, so they look alike
 * whether they come from a row or from a search hit. A hit adds a second line with its author and
 * the excerpt, in which the found words are marked.
 */
import Laptop from 'lucide-react/icons/laptop';
import MessageSquare from 'lucide-react/icons/message-square';
import type { ThreadOriginDevice } from '../../../contract/threads.ts';
import type { TranscriptSearchHit } from '../../../contract/transcript-search.ts';
import { snippetPieces } from '../../../contract/transcript-snippet.ts';
import { CommandItem } from '../../kit/command.tsx';
import { useNow } from '../../state/now.ts';
import { relativeTime } from '../../wording/relative-time.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { readableSnippet } from './readable-snippet.ts';

interface ChatItemProps {
  readonly row: SidebarRow;
  /** It belongs to what was sought before. */
  readonly dimmed?: boolean;
  readonly onSelect: () => void;
}

export function ChatItem({ row, dimmed = false, onSelect }: ChatItemProps) {
  // `server` is null for a chat that only this device has; such a chat has no origin device to
  // name and doesn't count as archived.
  const { id, title, activityAt, local, server } = row;
  return (
    <CommandItem value={`thread:${id}`} onSelect={onSelect} className={dimmed ? 'opacity-50' : ''}>
      <Headline
        title={title}
        local={local !== null}
        device={server?.origin_device ?? null}
        archived={server?.archived_at != null}
        at={activityAt}
      />
    </CommandItem>
  );
}

interface HitItemProps {
  readonly hit: TranscriptSearchHit;
  readonly title: string;
  /** The chat is on this device. */
  readonly local: boolean;
  readonly onSelect: () => void;
}

/**
 * The title and `local` come from the caller rather than from the hit, which knows only the
 * server's side. The item's value is the message id, so several hits in one chat remain separate
 * choices.
 */
export function HitItem({ hit, title, local, onSelect }: HitItemProps) {
  return (
    <CommandItem value={`hit:${hit.message_id}`} onSelect={onSelect} className="flex-col items-stretch gap-0.5">
      <div className="flex items-center gap-2.5">
        <Headline
          title={title}
          local={local}
          device={hit.origin_device}
          archived={hit.thread_archived_at !== null}
          at={hit.message_created_ms ?? 0}
        />
      </div>
      <p className="line-clamp-2 pl-6.5 text-small wrap-anywhere text-muted-foreground">
        {hit.role === 'user' ? 'Вы' : 'Ассистент'}: <Snippet text={hit.snippet} />
      </p>
    </CommandItem>
  );
}

interface HeadlineProps {
  readonly title: string;
  readonly local: boolean;
  /**
   * Read only when `local` is false, as a chat of this device gets the plain message icon.
   */
  readonly device: ThreadOriginDevice | null;
  readonly archived: boolean;
  /** 0 when it isn't known. */
  readonly at: number;
}

/**
 * Returns a fragment, so its parts become items of the parent's flex row: the palette item itself
 * for a chat, an inner `div` for a hit.
 */
function Headline({ title, local, device, archived, at }: HeadlineProps) {
  const now = useNow();
  return (
    <>
      {local ? (
        <MessageSquare aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
      ) : (
        <RemoteMark device={device} />
      )}
      <span className="min-w-0 flex-1 truncate">{title}</span>
      {archived && <ArchivedBadge />}
      {at > 0 && <span className="shrink-0 text-caption text-muted-foreground">{relativeTime(at, now)}</span>}
    </>
  );
}

function RemoteMark({ device }: { readonly device: ThreadOriginDevice | null }) {
  // An unknown device and one with a null or empty name both get the general wording.
  const label = device?.name ? `С устройства «${device.name}»` : 'С другого устройства';
  return (
    <span role="img" aria-label={label} title={label} className="shrink-0 text-muted-foreground">
      <Laptop aria-hidden="true" size={16} />
    </span>
  );
}

export function ArchivedBadge() {
  return (
    <span className="shrink-0 rounded-[0.4em] border border-field-border/40 px-1.5 text-caption text-muted-foreground">
      В архиве
    </span>
  );
}

/** Part of a message, with what was sought marked in it. */
function Snippet({ text }: { readonly text: string }) {
  // The Markdown has to go first, while the marks around the found words are still in the text;
  // only then is it cut at those marks into matched and plain pieces.
  return snippetPieces(readableSnippet(text)).map((piece, index) =>
    piece.matched ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text never move
      <mark key={index} className="rounded-[0.2em] bg-attention/25 text-foreground">
        {piece.text}
      </mark>
    ) : (
      piece.text
    ),
  );
}
