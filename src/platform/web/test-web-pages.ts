import { NO_PROXY } from '../system/proxy-settings.ts';
import { createWebPages, type OwnedWebPages } from './create-web-pages.ts';
import { createWebNetwork } from './network/web-network.ts';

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
