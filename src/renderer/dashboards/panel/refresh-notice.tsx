/*
 * Renders the strip that reports a file refresh, a newer version at the server and problems that
 * need attention. The three parts appear independently: the refresh summary comes from `refresh`,
 * while the newer version and the problems are read from `head`, so these two stay absent until
 * the server has answered. Buttons appear only where the caller passed a handler, and the handlers
 * get the server's head version, not the one on the screen.
 */
import type { ArtifactRefresh, ArtifactView } from '../../../contract/artifacts.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { Button } from '../../kit/button.tsx';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { attentionChip } from '../chips/chat-chips.ts';
import { EMPTY, formatNumber } from '../formatting/numbers.ts';
import type { Picture } from './shelf.ts';

interface RefreshNoticeProps {
  readonly picture: Picture;
  /** The version on the screen. */
  readonly version: number;
  readonly refresh: ArtifactRefresh | null;
  /** The newest that the server has; null until it tells. */
  readonly head: ArtifactView | null;
  readonly onGo?: ((version: number) => void) | undefined;
  readonly onFix?: ((chip: Attachment) => void) | undefined;
}

/** Tells what came of a dashboard since its file was replaced, and that there is a newer version. */
export function RefreshNotice({ picture, version, refresh, head, onGo, onFix }: RefreshNoticeProps) {
  const { artifactId, title } = picture;
  // Attention belongs to the dashboard's head, so its problems are listed even while an older
  // version is on the screen.
  const attention = head?.artifact.attention;
  // With version 5 on the screen, a head of 6 gives 6, while a head of 5 or none at all gives
  // null.
  const newest = head && head.artifact.headVersion > version ? head.artifact.headVersion : null;
  if (!refresh && !attention && newest === null) return null;
  // Without `onGo` a newer version alone gets past the check above but renders nothing inside;
  // `empty:hidden` then keeps the bare padded strip off the screen.
  return (
    <div
      data-refresh-notice=""
      className="flex max-h-1/2 shrink-0 flex-col gap-2 overflow-y-auto border-b border-border bg-muted/50 px-4 py-2.5 text-small empty:hidden"
    >
      {newest !== null && onGo && (
        <div role="status" className="flex flex-wrap items-center justify-between gap-x-3 gap-y-1.5">
          <span>
            Есть версия {newest}
            {head?.version.refresh && ', обновлённая файлом'}
          </span>
          <Button look="outline" size="small" onClick={() => onGo(newest)}>
            Открыть версию {newest}
          </Button>
        </div>
      )}
      {refresh && <RefreshSummary refresh={refresh} />}
      {attention && (
        <div role="alert" className="flex flex-col gap-1">
          <p className="font-medium text-attention">Требует внимания</p>
          <ul className="list-disc pl-4 wrap-anywhere">
            {attention.problems.map(({ code, text }) => (
              <li key={`${code} ${text}`}>{text}</li>
            ))}
          </ul>
          {onFix && head && (
            <Button
              look="outline"
              size="small"
              className="mt-1 self-start"
              onClick={() => onFix(attentionChip({ artifactId, title, version: head.artifact.headVersion, attention }))}
            >
              Починить с Orvanta
            </Button>
          )}
        </div>
      )}
    </div>
  );
}

const DAY = new Intl.DateTimeFormat('ru', { day: '2-digit', month: '2-digit' });

/**
 * A null `from` drops the part about the earlier version, and an empty `changes` drops the list,
 * leaving only the file name and day.
 */
function RefreshSummary({ refresh: { fileName, atMs, from, changes } }: { readonly refresh: ArtifactRefresh }) {
  return (
    <div>
      <p className="wrap-anywhere">
        Обновлено файлом «{shownName(fileName)}» {DAY.format(atMs)}
        {from !== null && ` — было в версии ${from}`}
      </p>
      {changes.length > 0 && (
        <ul className="text-muted-foreground tabular-nums">
          {changes.map(({ block, title, before, after }) => (
            <li key={`${block} ${title}`} className="wrap-anywhere">
              {title}: {changed(before)} → {changed(after)}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

/**
 * Only null becomes the `EMPTY` sign: text passes through as it is, and a zero is still formatted
 * as a number.
 */
const changed = (value: string | number | null) =>
  typeof value === 'number' ? formatNumber(value, 2, { trimZeros: true }) : (value ?? EMPTY);
