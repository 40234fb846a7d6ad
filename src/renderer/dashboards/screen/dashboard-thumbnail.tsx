import { useQuery } from '@tanstack/react-query';
import { lazy, type RefObject, Suspense, useEffect, useRef, useState } from 'react';
import type { ArtifactSummary } from '../../../contract/artifacts.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { ErrorBoundary } from '../../errors/error-boundary.tsx';
import { bridge } from '../../page-bridge.ts';
import { valueOrThrow } from '../../state/query-client.ts';

const ThumbnailView = lazy(() => import('./thumbnail-view.tsx').then((module) => ({ default: module.ThumbnailView })));

const KEPT_MS = 10 * 60_000;

/** Whoever opens a dashboard meanwhile doesn't wait behind them. */
const readInTurn = limitRunning(2);

/** The beginning of a dashboard as it looks, over a place that shows something until it is there. */
export function DashboardThumbnail({ dashboard: { id, headVersion } }: { readonly dashboard: ArtifactSummary }) {
  const place = useRef<HTMLDivElement>(null);
  const inView = useInView(place);
  const { data: spec } = useQuery({
    queryKey: ['dashboard-thumbnail', id, headVersion],
    enabled: inView,
    staleTime: Number.POSITIVE_INFINITY,
    // One can hold megabytes of computed numbers.
    gcTime: KEPT_MS,
    async queryFn() {
      const read = await readInTurn(() => bridge().chat.artifactVersion({ artifactId: id, version: headVersion }));
      return valueOrThrow(read).spec;
    },
  });
  return (
    <div
      ref={place}
      inert
      aria-hidden="true"
      data-dashboard-thumbnail=""
      className="pointer-events-none absolute inset-x-px top-px aspect-16/10 overflow-hidden rounded-t-[inherit]"
    >
      {inView && spec && (
        <ErrorBoundary fallback={null}>
          <Suspense>
            <ThumbnailView spec={spec} />
          </Suspense>
        </ErrorBoundary>
      )}
    </div>
  );
}

/** Of a long list only what is near the view is drawn. */
function useInView(place: RefObject<Element | null>): boolean {
  const [inView, setInView] = useState(false);
  useEffect(() => {
    if (!place.current) return;
    const observer = new IntersectionObserver((entries) => setInView(entries.at(-1)?.isIntersecting === true), {
      scrollMargin: '50%',
    });
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [place]);
  return inView;
}
