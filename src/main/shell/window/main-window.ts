import bridge from '../../../bridge/expose-bridge.ts?script';
import type { Desktop } from '../../../platform/desktop.ts';
import type { NavigationKind, PageGuard } from '../../../platform/page.ts';
import type { Window } from '../../../platform/window.ts';
import type { Logger } from '../log/logger.ts';
import { isRendererDocument, RENDERER_ORIGIN } from './renderer-location.ts';

const SMALLEST = { width: 1280, height: 800 };
const SHARE_OF_WORK_AREA = 0.8;
const BACKGROUND = { light: '#f6f3ee', dark: '#141210' };

const REFUSALS: Readonly<Record<NavigationKind, string>> = {
  navigation: 'Blocked renderer navigation',
  frame: 'Blocked frame navigation',
  redirect: 'Blocked renderer redirect',
  'new-window': 'Blocked a new window',
};

export interface MainWindowDeps {
  readonly desktop: Desktop;
  /** The folder that holds the built interface page. */
  readonly interfaceFolder: string;
  readonly workArea: { readonly width: number; readonly height: number };
  readonly logger: Logger;
}

export function createMainWindow({ desktop, interfaceFolder, workArea, logger }: MainWindowDeps): Window {
  return desktop.openWindow({
    title: 'Orvanta',
    width: windowSide(workArea.width, SMALLEST.width),
    height: windowSide(workArea.height, SMALLEST.height),
    background: desktop.theme.dark ? BACKGROUND.dark : BACKGROUND.light,
    page: {
      folder: interfaceFolder,
      origin: RENDERER_ORIGIN,
      // All other rules stand in the page's own head, where this one has no effect.
      contentSecurityPolicy: "frame-ancestors 'none'",
      bridge: `${bridge}.exposeBridge`,
      guard: interfaceGuard(logger),
    },
  });
}

function windowSide(available: number, smallest: number): number {
  return Math.min(available, Math.max(smallest, Math.round(SHARE_OF_WORK_AREA * available)));
}

function interfaceGuard(logger: Logger): PageGuard {
  return {
    permissions: ['clipboard-write', 'microphone'],
    allowsNavigation({ kind, address, mainFrame }) {
      // A copy of the interface inside itself could only be there to reach the bridge.
      if (kind !== 'new-window' && mainFrame && isRendererDocument(address)) return true;
      logger.warn(REFUSALS[kind], protocolAndHost(address));
      return false;
    },
    onRefused: (what, address) => logger.warn(`Refused the interface page: ${what}`, protocolAndHost(address)),
  };
}

/** What a log may hold of an address: paths and queries can carry secrets. */
function protocolAndHost(address: string): { protocol: string; host: string } {
  try {
    const { protocol, host } = new URL(address);
    return { protocol, host };
  } catch {
    return { protocol: 'unparseable', host: '' };
  }
}
