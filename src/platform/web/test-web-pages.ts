import { NO_PROXY } from '../system/proxy-settings.ts';
import { createWebPages, type OwnedWebPages } from './create-web-pages.ts';
import { createWebNetwork } from './network/web-network.ts';
import type { WebGuard } from './web-pages.ts';

/** Lets pages load whatever they like, and do nothing beyond that. */
export const TEST_GUARD: WebGuard = {
  refusalOf: async () => null,
  judgesData: () => false,
  mayConnect: () => true,
  onConnectionRefused() {},
  mayOpenWindow: () => false,
  answerDialog: async () => false,
  chooseFiles: async () => null,
  trustsCertificate: () => false,
  onDownload() {},
};

/** Web pages of a program without windows, on a machine without a proxy. */
export function createTestWebPages(): OwnedWebPages {
  const network = createWebNetwork({ system: { proxySettings: async () => NO_PROXY }, environment: {}, log() {} });
  return createWebPages({
    openPages: () => [],
    network,
    theme: { dark: false, onChanged: () => () => {} },
    log() {},
  });
}
