/*
 * Draws a compact card for a dashboard in the chat, with its title, version and a note when it
 * isn't saved on the server. The card doesn't open anything itself: it takes a function from
 * OpenArtifactContext and calls it with the dashboard's id.
 */
import ChartColumn from 'lucide-react/icons/chart-column';
import { createContext, useContext } from 'react';
import { Button } from '../../kit/button.tsx';
import { versionLabel } from './shelf.ts';

/** Opens a dashboard beside the chat, by its id; null in places without a panel. */
export const OpenArtifactContext = createContext<((artifactId: string) => void) | null>(null);

interface ArtifactCardProps {
  readonly card: {
    readonly artifactId: string;
    readonly version: number;
    readonly title: string;
    readonly unsaved: boolean;
  };
}

/** Stands in the chat for a dashboard that an answer has shown. */
export function ArtifactCard({ card: { artifactId, version, title, unsaved } }: ArtifactCardProps) {
  // Where no provider stands above the card this is null, and the card stays readable but has no
  // button. The button's aria-label includes the title, so that several cards in one chat can be
  // told apart.
  const open = useContext(OpenArtifactContext);
  return (
    <div data-artifact-card="" className="flex items-center gap-3 rounded-card border border-border bg-card px-3 py-2">
      <ChartColumn aria-hidden="true" size={20} className="shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1 text-small">
        <p title={title} className="truncate font-medium">
          {title}
        </p>
        <p className="text-muted-foreground">
          Дашборд · {versionLabel(version)}
          {unsaved && ' · не сохранено на сервере'}
        </p>
      </div>
      {open && (
        <Button look="outline" size="small" aria-label={`Открыть дашборд «${title}»`} onClick={() => open(artifactId)}>
          Открыть
        </Button>
      )}
    </div>
  );
}
