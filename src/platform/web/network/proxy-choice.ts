import type { Log } from '../../log.ts';
import { environmentProxies, NO_PROXY, type ProxySettings, proxyFor } from '../../system/proxy-settings.ts';
import type { Names } from './names.ts';
import { createProxyScript } from './proxy-script.ts';
import { remembered } from './remembered.ts';
import type { Way } from './way.ts';

const SETTINGS_RENEWED_AFTER_MS = 10_000;

interface ProxyChoiceNeeds {
  readonly environment: NodeJS.ProcessEnv;
  readonly systemSettings: () => Promise<ProxySettings>;
  readonly names: Names;
  readonly log: Log;
}

/** Tells by which ways an address may be reached, the first that works being the right one. Never empty. */
export type ChooseProxy = (address: URL) => Promise<readonly Way[]>;

export function createProxyChoice({ environment, systemSettings, names, log }: ProxyChoiceNeeds): ChooseProxy {
  const own = environmentProxies(environment);
  const settings =
    own.http || own.https
      ? async () => own
      : remembered(() => systemSettings().catch(() => NO_PROXY), SETTINGS_RENEWED_AFTER_MS);
  const askScript = createProxyScript({ names, log });
  return async (address) => {
    const known = await settings();
    return known.script ? askScript(known.script, address) : [proxyFor(address, known)];
  };
}
