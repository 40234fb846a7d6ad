import type { Desktop } from '../../platform/desktop.ts';
import type { OpenPrintPage } from '../dashboards/picture-printer.ts';
import { RENDERER_ORIGIN, type RendererLocation } from './renderer-location.ts';

interface PrintPageDeps {
  readonly desktop: Pick<Desktop, 'openHiddenPage'>;
  readonly location: RendererLocation;
  /** The folder that holds the built interface page, and this one beside it. */
  readonly interfaceFolder: string;
}

/** Opens the page that draws dashboards for the printer. It is told what to draw, and asks for nothing. */
export function createPrintPage({ desktop, location, interfaceFolder }: PrintPageDeps): OpenPrintPage {
  return (size) =>
    desktop.openHiddenPage({
      ...size,
      folder: interfaceFolder,
      origin: location.devUrl ?? RENDERER_ORIGIN,
      ...(location.devUrl && { developmentOrigin: location.devUrl }),
      path: '/print.html',
      contentSecurityPolicy: "frame-ancestors 'none'",
      bridge: '() => {}',
      guard: { allowsNavigation: () => false, permissions: [] },
    });
}
