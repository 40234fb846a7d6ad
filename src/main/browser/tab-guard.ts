import type { WebGuard, WebPage, WebRequest } from '../../platform/web/web-pages.ts';
import { messageOf } from '../../shared/message-of.ts';
import { withoutFragment } from '../../shared/web-address.ts';
import type { Logger } from '../log/logger.ts';
import type { AskPerson } from './ask-person.ts';
import { isTabNavigable } from './fences/tab-navigable.ts';
import type { WebFences } from './fences/web-fences.ts';
import type { Tab } from './tab.ts';
import type { AskOnPage } from './tab-dialogs.ts';
import type { TrustedCertificates } from './trusted-certificates.ts';

const WRITES: ReadonlySet<string> = new Set(['POST', 'PUT', 'PATCH', 'DELETE']);

interface TabGuardDeps {
  readonly fences: WebFences;
  readonly askPerson: AskPerson;
  readonly certificates: TrustedCertificates;
  readonly logger: Logger;
  /** Those that have their pages. */
  tabs(): readonly Tab[];
  isOnScreen(tab: Tab): boolean;
  hasRoomBeside(tab: Tab): boolean;
  /** What it was opened for is a file, or was held back. */
  onNothingToShow(tab: Tab): void;
}

/** A page gets something of the person's only right after they asked for it, on the page that they see. */
export function createTabGuard(deps: TabGuardDeps): WebGuard {
  const { fences, askPerson, certificates, logger, tabs, isOnScreen, hasRoomBeside, onNothingToShow } = deps;
  const tabOf = (page: WebPage) => tabs().find((tab) => tab.page === page);
  const tabOnScreen = (page: WebPage) => {
    const tab = tabOf(page);
    return tab && isOnScreen(tab) ? tab : null;
  };
  const windowRefusal = (tab: Tab | undefined, address: string) => {
    if (!tab) return 'no-thread';
    if (!isTabNavigable(address || 'about:blank', true)) return 'address';
    if (!hasRoomBeside(tab)) return 'limit';
    return tab.hand.mayOpenWindow() ? null : 'no-gesture';
  };
  const senderOf = ({ page, sender, address, mainFrame }: WebRequest) => {
    const tab = page && tabOf(page);
    // A site's service worker sends for its pages.
    if (!tab) return senderAmong(tabs(), URL.canParse(sender ?? '') ? sender : address);
    const { openedFrom } = tab;
    // A page may send its form into a window that was there before.
    return (mainFrame && openedFrom?.page && senderAmong([openedFrom, tab], sender)) || tab;
  };
  const holdsBack = async (request: WebRequest) => {
    if (!WRITES.has(request.method)) return false;
    const sending = senderOf(request);
    if (!sending || (await sending.hand.maySend(request))) return false;
    const { page, method, type, mainFrame } = request;
    if (type !== 'Ping' && sending.isNews('write')) {
      logger.warn('Stopped a data write a page sent after the agent acted', { method });
    }
    const shown = mainFrame && page && tabOf(page);
    if (shown) onNothingToShow(shown);
    return true;
  };

  return {
    ...fences,
    refusalOf: async (request) => (await fences.refusalOf(request)) ?? ((await holdsBack(request)) ? 'stopped' : null),
    judgesData: () => tabs().some(({ hand }) => hand.judgesData),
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
    async chooseFiles(page, request) {
      const mayAsk = tabOf(page)?.hand.mayAskForFiles();
      return mayAsk && tabOnScreen(page) ? askPerson.forFiles(request) : null;
    },
    trustsCertificate(page, { host, fingerprint, mainFrame }) {
      if (certificates.trusts(host, fingerprint)) return true;
      if (mainFrame) tabOf(page)?.refuseCertificate({ host, fingerprint });
      return false;
    },
    onDownload(download) {
      const tab = download.page ? tabOf(download.page) : undefined;
      const isSeen = tab !== undefined && isOnScreen(tab);
      if (isSeen && tab.hand.mayLoadFile()) {
        void askPerson.whereToSave(download);
        onNothingToShow(tab);
        return;
      }
      download.cancel();
      const reason = isSeen ? 'no-gesture' : tab ? 'hidden' : 'no-tab';
      if (!tab || tab.block('download')) logger.warn('Blocked a download of a browser tab', { reason });
    },
  };
}

/** The one at this address; where none or several are, the one of that site that was used last. */
function senderAmong(tabs: readonly Tab[], address = ''): Tab | undefined {
  const host = URL.parse(address)?.host;
  const ofSite = tabs.filter((tab) => host !== undefined && host === URL.parse(addressOf(tab))?.host);
  const there = ofSite.filter((tab) => addressOf(tab) === address);
  return (there.length > 0 ? there : ofSite).sort((one, other) => other.hand.usedAt - one.hand.usedAt)[0];
}

/** As its page names itself to sites: a document that has none, such as a blank one, goes by that of its opener. */
function addressOf({ url, openedFrom }: Tab): string {
  return openedFrom && !URL.parse(url)?.host ? addressOf(openedFrom) : withoutFragment(url);
}
