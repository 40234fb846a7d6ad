import type { WebGuard, WebPage } from '../../platform/web/web-pages.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { AgentWork } from './agent/agent-work.ts';
import type { AskPerson } from './ask-person.ts';
import { isTabNavigable } from './fences/tab-navigable.ts';
import type { WebFences } from './fences/web-fences.ts';
import type { Tab } from './tab.ts';
import type { AskOnPage } from './tab-dialogs.ts';
import type { TrustedCertificates } from './trusted-certificates.ts';

interface TabGuardDeps {
  readonly fences: WebFences;
  readonly askPerson: AskPerson;
  readonly certificates: TrustedCertificates;
  readonly agentActs: Pick<AgentWork, 'stopsWrite' | 'takeWindow'>;
  readonly logger: Logger;
  tabOf(page: WebPage): Tab | undefined;
  isOnScreen(tab: Tab): boolean;
  hasRoomBeside(tab: Tab): boolean;
  onDownloadTaken(tab: Tab): void;
}

/** A page gets something of the person's only right after they asked for it, on the page that they see. */
export function createTabGuard(deps: TabGuardDeps): WebGuard {
  const { fences, askPerson, certificates, agentActs, logger, tabOf, isOnScreen, hasRoomBeside, onDownloadTaken } =
    deps;
  const tabOnScreen = (page: WebPage) => {
    const tab = tabOf(page);
    return tab && isOnScreen(tab) ? tab : null;
  };
  const windowRefusal = (tab: Tab | undefined, address: string) => {
    if (!tab) return 'no-thread';
    if (!isTabNavigable(address || 'about:blank', true)) return 'address';
    if (!hasRoomBeside(tab)) return 'limit';
    return tab.asks.takeWindow() || agentActs.takeWindow(tab) ? null : 'no-gesture';
  };

  return {
    ...fences,
    refusalOf: async (request) =>
      (await fences.refusalOf(request)) ?? (agentActs.stopsWrite(request) ? 'stopped' : null),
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
        const ask: AskOnPage = (question, stop) => tab.calls.whileAsking(question, askPerson.onPage(question, stop));
        return await tab.dialogs.answer(dialog, tab.url, ask, signal);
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
