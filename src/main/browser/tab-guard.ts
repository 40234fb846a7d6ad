import type { WebGuard, WebPage } from '../../platform/web/web-pages.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { AskPerson } from './ask-person.ts';
import { isTabNavigable } from './fences/tab-navigable.ts';
import type { WebFences } from './fences/web-fences.ts';
import type { Tab } from './tab.ts';
import type { TrustedCertificates } from './trusted-certificates.ts';

interface TabGuardDeps {
  readonly fences: WebFences;
  readonly askPerson: AskPerson;
  readonly certificates: TrustedCertificates;
  readonly logger: Logger;
  tabOf(page: WebPage): Tab | undefined;
  isOnScreen(tab: Tab): boolean;
  hasRoomBeside(tab: Tab): boolean;
  onDownloadTaken(tab: Tab): void;
}

/** A page gets something of the person's only right after they asked for it, on the page that they see. */
export function createTabGuard(deps: TabGuardDeps): WebGuard {
  const { fences, askPerson, certificates, logger, tabOf, isOnScreen, hasRoomBeside, onDownloadTaken } = deps;
  const tabOnScreen = (page: WebPage) => {
    const tab = tabOf(page);
    return tab && isOnScreen(tab) ? tab : null;
  };
  const windowRefusal = (tab: Tab | undefined, address: string) => {
    if (!tab) return 'no-thread';
    if (!isTabNavigable(address || 'about:blank', true)) return 'address';
    if (!hasRoomBeside(tab)) return 'limit';
    return tab.asks.takeWindow() ? null : 'no-gesture';
  };

  return {
    ...fences,
    mayOpenWindow(opener, { address }) {
      const reason = windowRefusal(tabOf(opener), address);
      if (reason === null) return true;
      const protocol = URL.canParse(address) ? new URL(address).protocol : 'unparseable';
      logger.warn('Blocked a new window from a browser tab', { reason, protocol });
      return false;
    },
    async answerDialog(page, dialog, signal) {
      const tab = tabOnScreen(page);
      if (!tab) return false;
      try {
        return await tab.dialogs.answer(dialog, tab.url, askPerson.onPage, signal);
      } catch (error) {
        logger.warn(`Browser page dialog could not be shown: ${messageOf(error)}`);
        return false;
      }
    },
    chooseFiles: async (page, request) => (tabOnScreen(page) ? askPerson.forFiles(request) : null),
    trustsCertificate(page, { host, fingerprint, mainFrame }) {
      if (certificates.trusts(host, fingerprint)) return true;
      if (mainFrame) tabOf(page)?.refuseCertificate({ host, fingerprint });
      return false;
    },
    onDownload(download) {
      const tab = download.page ? tabOf(download.page) : undefined;
      if (tab?.asks.takeDownload()) {
        void askPerson.whereToSave(download);
        onDownloadTaken(tab);
        return;
      }
      download.cancel();
      const reason = tab ? 'no-gesture' : 'no-tab';
      if (!tab || tab.block('download')) logger.warn('Blocked a download of a browser tab', { reason });
    },
  };
}
