/*
 * Renders a dashboard spec into the page's root for print, and answers false when the spec can't
 * be read or there is no root.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { whenDrawn } from '../dashboards/charts/when-drawn.ts';
import { ArtifactView } from '../dashboards/view/artifact-view.tsx';
import { shownSpec } from '../dashboards/view/shown-dashboard.ts';
import { loadFont } from '../kit/load-font.ts';

const GIVE_UP_MS = 15_000;

export async function printPicture(spec: unknown): Promise<boolean> {
  const read = shownSpec(spec);
  const root = document.getElementById('root');
  if (!read.ok || !root) return false;
  document.title = read.spec.title;
  await loadFont();
  // Rendered synchronously, so the view is in the root before whenDrawn gets it.
  flushSync(() => createRoot(root).render(<ArtifactView spec={read.spec} print />));
  return whenDrawn(root, GIVE_UP_MS);
}
