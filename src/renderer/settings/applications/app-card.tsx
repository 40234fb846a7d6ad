/*
 * Draws the card of one local program and the badge, logo and action button that its page uses
 * too. What these say comes from the row by way of `appBadge`, `appSummary` and `appAction`, so
 * card and page can't disagree. Pressing the card opens the page, while the button beneath
 * switches the program on or off through `row.toggle`.
 */
import { useEffect, useRef } from 'react';
import { Button } from '../../kit/button.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { AdminBadge } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import type { LocalApp, LocalAppRow } from '../../wording/local-app-wording.ts';
import { appAction, appBadge, appSummary } from './app-state-words.ts';

interface AppCardProps {
  readonly row: LocalAppRow;
  /** The person comes back from its page. */
  readonly wasOpen: boolean;
  readonly onOpen: () => void;
}

export function AppCard({ row, wasOpen, onOpen }: AppCardProps) {
  const { app, failure } = row;
  const summary = appSummary(row);
  // The button that opens the page. It gets the focus back when the cards are mounted again, so
  // that a person using the keyboard continues from the program they had opened.
  const door = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the cards come back
  useEffect(() => {
    if (wasOpen) door.current?.focus();
  }, []);
  // What a program may do there is read before it is switched on.
  const needsPage = app.warning && appAction(row)?.enable;
  return (
    <li className="flex flex-col rounded-card border border-border">
      <button
        ref={door}
        type="button"
        aria-label={[app.name, appBadge(row)?.label, summary].filter(Boolean).join('. ')}
        onClick={onOpen}
        className="flex flex-1 flex-col rounded-[inherit] p-4 text-left transition-colors hover:bg-muted/60"
      >
        {/* In the order in which they are read out. */}
        <span className="font-medium">{app.name}</span>{' '}
        <span className="order-first mb-3 flex items-center gap-3">
          <AppLogo app={app} large />
          <AppBadge row={row} />
        </span>{' '}
        <span className="text-small text-muted-foreground">{summary}</span>
      </button>
      <div className="flex flex-col items-start gap-3 px-4 pb-4 empty:hidden">
        <AdminNotice message={failure} />
        {!needsPage && <AppActionButton row={row} small />}
      </div>
    </li>
  );
}

export function AppBadge({ row }: { readonly row: LocalAppRow }) {
  const badge = appBadge(row);
  // With no badge this yields an empty value, for which React draws nothing.
  return badge && <AdminBadge tone={badge.tone}>{badge.label}</AdminBadge>;
}

interface AppActionButtonProps {
  readonly row: LocalAppRow;
  readonly small?: boolean;
}

export function AppActionButton({ row, small = false }: AppActionButtonProps) {
  const action = appAction(row);
  // Returning null leaves no element behind, so a wrapper marked `empty:hidden` disappears when it
  // has nothing else in it.
  if (!action) return null;
  // The one flag decides both the look and what is asked for: switching on is the prominent
  // button, switching off the outlined one.
  return (
    <Button
      look={action.enable ? 'primary' : 'outline'}
      size={small ? 'small' : 'normal'}
      off={row.busy}
      onClick={() => row.toggle(action.enable)}
    >
      {action.label}
    </Button>
  );
}

/**
 * Keyed by the program's id, so a new program without a colour fails the type check. The class
 * names are written out whole because Tailwind finds them by searching the source text.
 */
const LOGO_COLOURS: Readonly<Record<LocalApp['id'], string>> = {
  word: 'bg-tile-blue',
  excel: 'bg-tile-emerald',
  powerpoint: 'bg-tile-orange',
  blender: 'bg-tile-sky',
};

interface AppLogoProps {
  readonly app: LocalApp;
  readonly large?: boolean;
}

export function AppLogo({ app, large = false }: AppLogoProps) {
  // Renamed with a capital because JSX takes a lowercase tag for an HTML element, not a component.
  const { id, logo: Logo } = app;
  return (
    <span
      aria-hidden="true"
      className={mergeClasses(
        'flex shrink-0 items-center justify-center rounded-control text-tile-foreground',
        large ? 'size-10' : 'size-6',
        LOGO_COLOURS[id],
      )}
    >
      <Logo size={large ? 22 : 14} />
    </span>
  );
}
