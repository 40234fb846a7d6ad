/*
 * Draws one dashboard of the panel: a header with version steps and actions, a notice about
 * refreshing, and a scrolling body with the dashboard or the reason why it can't be drawn.
 * usePictureHistory gives the source and the version in view, shownSpec turns the source's spec
 * into a reading, and reading.ok then decides about drawing, actions and scrolling. Services reach
 * the drawn blocks through contexts. Scroll positions live in a module-level map by artifact id,
 * so they outlast the component.
 */
import '../../read-without-eval.ts';
import { type ReactNode, useLayoutEffect, useMemo, useRef } from 'react';
import type { ShownReading } from '../../../dashboard-spec/shown/read-shown-spec.ts';
import { createRecentMap } from '../../../shared/recent-map.ts';
import { ErrorBoundary } from '../../errors/error-boundary.tsx';
import { toast } from '../../kit/toast-store.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { blockChip, dashboardChip } from '../chips/chat-chips.ts';
import { ArtifactView } from '../view/artifact-view.tsx';
import { shownSpec } from '../view/shown-dashboard.ts';
import {
  ArtifactChatContext,
  BuildAttemptsContext,
  type PointChatAt,
  type SourceOpeners,
  SourceOpenersContext,
} from '../view-services.ts';
import { DashboardActions } from './dashboard-actions.tsx';
import type { PictureSource } from './picture-history.ts';
import { RefreshNotice } from './refresh-notice.tsx';
import type { Picture } from './shelf.ts';
import { SourceServices } from './source-services.tsx';
import { usePictureHistory } from './use-picture-history.ts';
import { VERSIONS_OFFLINE, VersionBadge, VersionStepper } from './version-stepper.tsx';

/** How far each dashboard was read when the panel was closed. */
const places = createRecentMap<string, number>();

interface PictureViewProps {
  readonly picture: Picture;
  /** It is in front. */
  readonly active: boolean;
  readonly openers: SourceOpeners;
  /**
   * When undefined, pointing at blocks, the chat action and the fix of a refresh are all switched
   * off.
   */
  readonly onToChat: ((chip: Attachment) => void) | undefined;
}

/** One dashboard in the panel, with its versions and all that can be done with it. */
export function PictureView({ picture: newest, active, openers, onToChat }: PictureViewProps) {
  // What follows uses the picture that the hook returns, not the prop.
  const { picture, source, version, steps, go, head } = usePictureHistory(newest, active);
  const { artifactId, title, saved, attempts = [] } = picture;
  const shown = source.kind === 'shown' ? source : null;
  const spec = shown?.spec;
  // Keyed by the spec object. The history keeps that object when the server sends an equal spec,
  // so a retry doesn't produce a new reading.
  const reading = useMemo(() => (spec === undefined ? null : shownSpec(spec)), [spec]);
  const isSaved = saved === true;
  // For a picture at version 3, stepping back to 1 makes this false, while a newer 4 keeps it
  // true. Blocks can be pointed at only when it is true.
  const isLatest = version >= picture.version;
  const isPointable = isLatest && reading?.ok === true;
  const body = useRef<HTMLDivElement>(null);
  // Restores the place before the browser paints. It depends on reading?.ok and not on the
  // reading, so it runs when a dashboard becomes readable, not at each step between readable
  // versions.
  useLayoutEffect(() => {
    if (reading?.ok) body.current?.scrollTo({ top: places.get(artifactId) ?? 0 });
  }, [artifactId, reading?.ok]);

  // go() answers null both on success and when the step was overtaken by another, and neither
  // needs a message.
  const goTo = async (wanted: number) => {
    const refused = await go(wanted);
    if (refused === 'not_found') toast({ title: `Версии ${wanted} больше нет на сервере` });
    else if (refused !== null) toast({ title: VERSIONS_OFFLINE });
  };
  // Sends nothing when the spec can't be read or blockChip yields no chip.
  const pointChatAt: PointChatAt = (blockId, point) => {
    const chip = reading?.ok && blockChip({ artifactId, version }, reading.spec, blockId, point);
    if (chip) onToChat?.(chip);
  };

  // The error boundary is keyed by version, so a version that throws while drawing doesn't block
  // the next: a new key mounts a new boundary. Build attempts are handed down only for the
  // picture's own version.
  return (
    <>
      <div className="flex h-11 shrink-0 items-center justify-end gap-2 pr-2 pl-4">
        {shown?.unsaved && <span className="min-w-0 truncate text-small text-attention">не сохранено на сервере</span>}
        {steps?.state === 'busy' && (
          <span className="min-w-0 animate-late truncate text-small text-muted-foreground">Загружаем версию…</span>
        )}
        {steps ? (
          <VersionStepper version={version} steps={steps} onGo={(wanted) => void goTo(wanted)} />
        ) : (
          <VersionBadge version={version} />
        )}
        <DashboardActions
          picture={{ spec: spec ?? null, version, artifactId: isSaved ? artifactId : null }}
          disabled={!reading?.ok}
          latest={isLatest}
          onToChat={onToChat && (() => onToChat(dashboardChip({ artifactId, version }, title)))}
        />
      </div>
      <RefreshNotice
        {...{ picture, version, head }}
        refresh={(!shown?.offline && shown?.refresh) || null}
        onGo={steps ? (wanted) => void goTo(wanted) : undefined}
        onFix={onToChat}
      />
      <div
        ref={body}
        data-picture-body=""
        // What stands there while another version is awaited has no place of its own.
        onScroll={({ currentTarget }) => reading?.ok && places.set(artifactId, currentTarget.scrollTop)}
        className="min-h-0 flex-1 overflow-y-auto px-4 pt-1 pb-8 [[data-refresh-notice]+&]:pt-4"
      >
        <SourceOpenersContext value={openers}>
          <ArtifactChatContext value={onToChat && isPointable ? pointChatAt : null}>
            <BuildAttemptsContext value={version === picture.version ? attempts : NO_ATTEMPTS}>
              <SourceServices source={source} artifactId={isSaved ? artifactId : null} version={version}>
                <ErrorBoundary key={version} fallback={<Instead>{UNREADABLE}</Instead>}>
                  <PictureBody source={source} reading={reading} />
                </ErrorBoundary>
              </SourceServices>
            </BuildAttemptsContext>
          </ArtifactChatContext>
        </SourceOpenersContext>
      </div>
    </>
  );
}

/**
 * One shared list, so the context value stays identical between renders while another version is
 * in view.
 */
const NO_ATTEMPTS: readonly never[] = [];

function PictureBody({ source, reading }: { readonly source: PictureSource; readonly reading: ShownReading | null }) {
  // The reading comes first: a source can be shown and still have a spec that can't be read, which
  // then falls through to whyNot.
  if (reading?.ok) return <ArtifactView spec={reading.spec} />;
  if (source.kind !== 'loading') return <Instead>{whyNot(source)}</Instead>;
  return (
    <Instead>
      <span className="inline-block animate-late">Загружаем дашборд с сервера…</span>
    </Instead>
  );
}

const UNREADABLE = 'Эту версию дашборда не удалось прочитать. Попросите ассистента собрать её заново.';

/** In the place of a dashboard that can't be drawn. */
function Instead({ children }: { readonly children: ReactNode }) {
  // The status role makes screen readers announce the text when it changes.
  return (
    <p role="status" className="mx-auto max-w-prose px-6 py-16 text-center text-balance text-muted-foreground">
      {children}
    </p>
  );
}

function whyNot(source: PictureSource): string {
  // Loading is handled before the call, so what gets here without being missing has a spec that
  // was refused. Of the reasons, only unreachable promises that trying later may help.
  if (source.kind !== 'missing') return UNREADABLE;
  return source.reason === 'unreachable'
    ? 'Дашборд хранится на сервере, а связи с ним сейчас нет. Откройте его чуть позже.'
    : 'Этого дашборда нет на сервере под вашим аккаунтом.';
}
