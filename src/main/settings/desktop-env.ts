import { isLoopbackName } from '../../shared/server-address.ts';

/** What the environment settles for the main process. */
export interface DesktopEnv {
  /** Wins over the stored server and can't be changed in the window. */
  readonly serverUrl?: string | undefined;
  /** Takes the place of the organisation's own server; development builds only. */
  readonly defaultServerUrl?: string | undefined;
  /** Development builds only. */
  readonly opencodeBin?: string | undefined;
  /** The plugin package of that engine, as a folder with its description; development builds only. */
  readonly pluginBundle?: string | undefined;
  /** Where a development server serves the interface page; development builds only. */
  readonly rendererDevUrl?: string | undefined;
}

/** An empty variable counts as unset. Fails on an address of the interface page that isn't one. */
export function loadDesktopEnv(environment: NodeJS.ProcessEnv, { packaged }: { packaged: boolean }): DesktopEnv {
  const serverUrl = environment.ORVANTA_SERVER_URL || undefined;
  if (packaged) return { serverUrl };
  const rendererUrl = environment.ORVANTA_RENDERER_URL;
  return {
    serverUrl,
    defaultServerUrl: environment.ORVANTA_DEFAULT_SERVER_URL || undefined,
    opencodeBin: environment.ORVANTA_OPENCODE_BIN || undefined,
    pluginBundle: environment.ORVANTA_OPENCODE_PLUGIN_BUNDLE || undefined,
    rendererDevUrl: rendererUrl ? parseRendererDevUrl(rendererUrl) : undefined,
  };
}

/** The page of this address may do all that the program may: only this machine can serve it. */
function parseRendererDevUrl(text: string): string {
  const url = new URL(text);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new Error(`Renderer dev URL must use http or https, got ${url.protocol}`);
  }
  if (!isLoopbackName(url.hostname)) {
    throw new Error(`Renderer dev URL must point at loopback, got ${url.hostname}`);
  }
  if (!url.port) throw new Error('Renderer dev URL must carry an explicit port');
  if (url.username || url.password) throw new Error('Renderer dev URL must not carry credentials');
  return url.origin;
}
