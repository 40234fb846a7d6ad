/*
 * Stands where a page would be: a field for an address or a query, an optional action from the
 * parent, and the sites visited lately. Typed text and clicked sites leave by the same `onOpen`,
 * so the parent alone decides how to open either. The sites are asked for over the bridge when the
 * component mounts and again when the chat changes; until some arrive their section isn't drawn at
 * all.
 */
import Search from 'lucide-react/icons/search';
import { type ReactNode, useEffect, useId, useState } from 'react';
import { MAX_TYPED_LENGTH, type RecentSite } from '../../../shared/browser-thread.ts';
import { shownHost } from '../../../shared/shown-host.ts';
import { bridge } from '../../page-bridge.ts';
import { SiteIcon } from './site-icon.tsx';

interface BrowserEmptyTabProps {
  readonly sessionID: string | null;
  readonly onOpen: (text: string) => void;
  readonly action?: ReactNode;
}

/** In the place of a page while none is open. */
export function BrowserEmptyTab({ sessionID, onOpen, action }: BrowserEmptyTabProps) {
  const [text, setText] = useState('');
  return (
    <div className="@container flex h-full flex-col items-center overflow-y-auto px-6 py-10">
      <div className="my-auto flex w-full max-w-md flex-col gap-5">
        <h2 className="text-center text-title font-semibold tracking-tight">Откройте сайт</h2>
        <form
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load the app's page anew.
            event.preventDefault();
            // Blank text is dropped here; other text is handed on as typed, with its outer spaces.
            if (text.trim() !== '') onOpen(text);
          }}
          className="flex h-11 items-center gap-2.5 rounded-card border border-field-border/60 bg-card px-3.5 transition-colors focus-within:border-muted-foreground"
        >
          <Search aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
          <input
            aria-label="Адрес или запрос"
            placeholder="Введите адрес или запрос в Яндекс"
            spellCheck={false}
            autoComplete="off"
            maxLength={MAX_TYPED_LENGTH + 1}
            value={text}
            onChange={({ target }) => setText(target.value)}
            className="min-w-0 flex-1 bg-transparent text-ellipsis outline-none placeholder:text-placeholder @max-[22rem]:text-small"
          />
        </form>
        {action}
        <RecentSites sites={useRecentSites(sessionID)} onOpen={onOpen} />
      </div>
    </div>
  );
}

interface RecentSitesProps extends Pick<BrowserEmptyTabProps, 'onOpen'> {
  /**
   * The host is the React key of a button, so each host should occur once.
   */
  readonly sites: readonly RecentSite[];
}

function RecentSites({ sites, onOpen }: RecentSitesProps) {
  const note = useId();
  // It has to come after `useId`, since hooks must run in the same order on each render.
  if (sites.length === 0) return null;
  return (
    <section aria-label="Недавние сайты" aria-describedby={note} className="flex animate-appear flex-col gap-2">
      <div className="-mx-1.5 grid grid-cols-[repeat(auto-fill,minmax(9.5rem,1fr))] gap-1">
        {sites.map(({ url, host, icon }) => (
          <button
            key={host}
            type="button"
            title={url}
            onClick={() => onOpen(url)}
            className="flex min-w-0 items-center gap-2.5 rounded-control p-1.5 text-left text-small transition-colors hover:bg-muted"
          >
            <span className="flex size-8 shrink-0 items-center justify-center rounded-control border border-border bg-card">
              <SiteIcon icon={icon} />
            </span>
            <span className="min-w-0 truncate">{shownHost(host)}</span>
          </button>
        ))}
      </div>
      <p id={note} className="text-center text-caption text-muted-foreground">
        Недавние сайты из других чатов
      </p>
    </section>
  );
}

/**
 * Empty until the first answer. After a change of chat the former sites stay until the new ones
 * come, and a failed request leaves the list as it was, with nothing told to the user.
 */
function useRecentSites(sessionID: string | null): readonly RecentSite[] {
  const [sites, setSites] = useState<readonly RecentSite[]>([]);
  useEffect(() => {
    // Belongs to one run of the effect. When the chat changes from A to B before A has answered,
    // A's flag is already false and its late answer can't replace B's sites.
    let isWanted = true;
    bridge()
      .browser.recentSites(sessionID)
      .then(
        (recent) => isWanted && setSites(recent),
        () => {},
      );
    return () => {
      isWanted = false;
    };
  }, [sessionID]);
  return sites;
}
