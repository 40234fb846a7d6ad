import type { WebGuard, WebPages, WebRefusal, WebRequest } from '../../../platform/web/web-pages.ts';
import { placeOfHost } from '../../../shared/host-place.ts';
import { faultKind, type Logger } from '../../log/logger.ts';
import { createRefusalJournal } from './refusal-journal.ts';
import { isPdfViewer, isTabNavigable } from './tab-navigable.ts';

export type WebFences = Pick<WebGuard, 'refusalOf' | 'mayConnect' | 'onConnectionRefused'>;

interface WebFencesDeps {
  readonly reach: WebPages['reach'];
  readonly log: Logger;
}

/** Keeps the pages of one account away from this computer, the network's service addresses and unknown protocols. */
export function createWebFences({ reach, log }: WebFencesDeps): WebFences {
  /** They have led to closed addresses. */
  const closedHosts = new Set<string>();
  const journal = createRefusalJournal(log);

  const check = async (request: WebRequest): Promise<WebRefusal | null> => {
    if (request.type === 'Document' && !isTabNavigable(request.address, request.mainFrame)) return 'closed';
    const { protocol, hostname } = new URL(request.address);
    if (/^(data|blob|about):$/.test(protocol) || isPdfViewer(request.address)) return null;
    if (!/^(https?|wss?):$/.test(protocol) || hostname === '' || closedHosts.has(hostname)) return 'closed';
    const place = placeOfHost(hostname);
    if (place !== null) return place === 'network' ? null : 'closed';
    const { addresses, byProxy } = await reach(request.address);
    if (!addresses.every(mayConnect)) return 'closed';
    return addresses.length > 0 || byProxy ? null : 'unresolved';
  };

  return {
    async refusalOf(request) {
      let refusal: WebRefusal | null;
      try {
        refusal = await check(request);
      } catch (error) {
        log.warn('Browser network guard could not check a request', faultKind(error));
        refusal = 'closed';
      }
      const { page, type, address, mainFrame } = request;
      const protocol = URL.canParse(address) ? new URL(address).protocol : 'unparseable';
      if (refusal === 'closed' || (refusal && mainFrame)) journal.note({ page, type, protocol, reason: refusal });
      return refusal;
    },
    mayConnect,
    onConnectionRefused(host) {
      closedHosts.add(host);
      journal.note({ page: null, type: 'Connection', reason: 'connected' });
    },
  };
}

const mayConnect = (ip: string) => placeOfHost(ip) === 'network';
