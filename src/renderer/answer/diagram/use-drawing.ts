import { useEffect, useState } from 'react';
import { createRecentMap } from '../../../shared/recent-map.ts';
import { useMediaQuery } from '../../kit/use-media-query.ts';
import { diagramRefusal } from './diagram-refusal.ts';
import type { Drawing } from './draw-diagram.ts';

/** A chat that is opened again shows its diagrams at once. */
const drawings = createRecentMap<string, Drawing | 'none'>(50);

/**
 * A diagram in the colours of the page: `none` where it can't be read or would take too long, null while it is drawn for
 * the first time.
 */
export function useDrawing(source: string): Drawing | 'none' | null {
  const dark = useMediaQuery('(prefers-color-scheme: dark)');
  const [latest, setLatest] = useState<Drawing | 'none' | null>(null);
  const name = `${dark} ${source}`;
  const known = drawings.get(name);
  const refused = diagramRefusal(source) !== null;

  useEffect(() => {
    if (known !== undefined || refused) return;
    let gone = false;
    const show = async () => {
      const drawing = await draw(source, dark);
      drawings.set(name, drawing);
      if (!gone) setLatest(drawing);
    };
    void show();
    return () => {
      gone = true;
    };
  }, [known, refused, source, dark, name]);

  // In the colours of before until the new ones are there.
  return refused ? 'none' : (known ?? latest);
}

async function draw(source: string, dark: boolean): Promise<Drawing | 'none'> {
  try {
    const { drawDiagram } = await import('./draw-diagram.ts');
    return (await drawDiagram(source, dark)) ?? 'none';
  } catch (error) {
    console.error(error);
    return 'none';
  }
}
