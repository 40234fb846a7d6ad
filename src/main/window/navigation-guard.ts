import type { NavigationKind, PageGuard } from '../../platform/page.ts';
import type { Logger } from '../log/logger.ts';
import { protocolAndHost } from './external-link.ts';
import { isRendererDocument, type RendererLocation } from './renderer-location.ts';

const REFUSALS: Readonly<Record<NavigationKind, string>> = {
  navigation: 'Blocked renderer navigation',
  frame: 'Blocked frame navigation',
  redirect: 'Blocked renderer redirect',
  'new-window': 'Blocked a new window',
};

/**
 * Copying, voice input, and notifications where the system shows them for Chromium alone. Chromium refuses everything
 * else, also the camera together with the microphone.
 */
const PERMISSIONS = ['clipboard-write', 'microphone', 'notifications'];

/** What a link asks for: the person may have meant it. */
const OPENED_OUTSIDE: readonly NavigationKind[] = ['navigation', 'new-window'];

export interface NavigationGuardDeps {
  readonly location: RendererLocation;
  readonly logger: Logger;
  openOutside(address: string): boolean;
}

/** Keeps the interface page where it is; the links in it lead to the system's own programs. */
export function guardNavigation({ location, logger, openOutside }: NavigationGuardDeps): PageGuard {
  return {
    permissions: PERMISSIONS,
    allowsNavigation({ kind, address, mainFrame }) {
      // A copy of the interface inside itself could only be there to reach the bridge.
      if (kind !== 'new-window' && mainFrame && isRendererDocument(address, location)) return true;
      if (OPENED_OUTSIDE.includes(kind) && openOutside(address)) return false;
      logger.warn(REFUSALS[kind], protocolAndHost(address));
      return false;
    },
    onRefused: (what, address) => logger.warn(`Refused the interface page: ${what}`, protocolAndHost(address)),
  };
}
