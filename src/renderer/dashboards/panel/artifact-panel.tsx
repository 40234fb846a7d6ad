import ChartColumn from 'lucide-react/icons/chart-column';
import { lazy, Suspense, useState } from 'react';
import { ErrorBoundary } from '../../errors/error-boundary.tsx';
import { PanelStrip, PanelTab } from '../../kit/panel-strip.tsx';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import type { SourceOpeners } from '../view-services.ts';
import { type Picture, versionLabel } from './shelf.ts';

/** With the views, the charting library and all that reads dashboards, which nobody needs before the first one. */
const PictureView = lazy(() => import('./picture-view.tsx').then((module) => ({ default: module.PictureView })));

const UNDRAWN = (
  <p role="status" className="mx-auto max-w-prose px-6 py-16 text-center text-balance text-muted-foreground">
    Этот дашборд не удалось нарисовать. Закройте его и откройте снова; если не поможет, перезапустите Orvanta.
  </p>
);

/** So many dashboards stay drawn, so that whoever comes back finds them as they left them. */
const KEPT_DRAWN = 4;

interface ArtifactPanelProps {
  /** Those that have a tab. */
  readonly pictures: readonly Picture[];
  /** The one in front. */
  readonly picture: Picture;
  readonly maximized: boolean;
  readonly openers: SourceOpeners;
  readonly onSelect: (artifactId: string) => void;
  readonly onClose: (artifactId: string) => void;
  readonly onToggleMaximized: () => void;
  readonly onClosePanel: () => void;
  /** Puts a chip into the message that is being written; absent where nothing can be written. */
  readonly onToChat?: ((chip: Attachment) => void) | undefined;
}

/** The dashboards beside a chat. */
export function ArtifactPanel({ pictures, picture, maximized, openers, onToChat, ...panel }: ArtifactPanelProps) {
  const { onSelect, onClose, onToggleMaximized, onClosePanel } = panel;
  const { artifactId: activeId } = picture;
  const drawn = useLatelySeen(activeId);
  return (
    <aside aria-label="Дашборд" className="flex min-h-0 flex-1 flex-col bg-background">
      <PanelStrip
        tabs={<ArtifactTabList {...{ pictures, activeId, onSelect, onClose }} />}
        maximized={maximized}
        maximizeLabel="Развернуть дашборд"
        restoreLabel="Свернуть дашборд"
        closeLabel="Закрыть панель"
        onToggleMaximized={onToggleMaximized}
        onClose={onClosePanel}
      />
      {pictures.map(
        (each) =>
          drawn.includes(each.artifactId) && (
            <div
              key={each.artifactId}
              hidden={each.artifactId !== activeId}
              className="flex min-h-0 flex-1 flex-col [[hidden]]:hidden"
            >
              <ErrorBoundary fallback={UNDRAWN}>
                <Suspense>
                  <PictureView
                    picture={each}
                    active={each.artifactId === activeId}
                    openers={openers}
                    onToChat={onToChat}
                  />
                </Suspense>
              </ErrorBoundary>
            </div>
          ),
      )}
    </aside>
  );
}

/** The last ones that were in front, the latest first. */
function useLatelySeen(id: string): readonly string[] {
  const [seen, setSeen] = useState([id]);
  if (seen[0] === id) return seen;
  const next = [id, ...seen.filter((other) => other !== id)].slice(0, KEPT_DRAWN);
  setSeen(next);
  return next;
}

type ArtifactTabListProps = Pick<ArtifactPanelProps, 'pictures' | 'onSelect' | 'onClose'> & {
  readonly activeId: string;
};

function ArtifactTabList({ pictures, activeId, onSelect, onClose }: ArtifactTabListProps) {
  return pictures.map(({ artifactId, title, version }) => (
    <PanelTab
      key={artifactId}
      active={artifactId === activeId}
      icon={<ChartColumn size={16} />}
      label={`Дашборд «${title}»`}
      title={title}
      note={versionLabel(version)}
      closeLabel={`Закрыть дашборд «${title}»`}
      onSelect={() => onSelect(artifactId)}
      onClose={() => onClose(artifactId)}
    />
  ));
}
