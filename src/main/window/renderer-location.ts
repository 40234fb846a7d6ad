import type { MessageSender } from '../../platform/channel-hub.ts';
import { withoutFragment } from '../../shared/web-address.ts';

/** The platform serves the interface page under this address; it never leaves the machine. */
export const RENDERER_ORIGIN = 'https://orvanta.app';

/** Where the interface page lives. */
export interface RendererLocation {
  readonly fileUrl: string;
  /** The origin of the interface's development server, in development builds only. */
  readonly devUrl?: string | undefined;
}

export function rendererLocation(devUrl?: string): RendererLocation {
  return { fileUrl: `${RENDERER_ORIGIN}/`, devUrl };
}

export function isRendererDocument(address: string, { fileUrl, devUrl }: RendererLocation): boolean {
  if (!URL.canParse(address)) return false;
  if (!devUrl) return withoutFragment(address) === fileUrl;
  const { origin, username, password } = new URL(address);
  return origin === new URL(devUrl).origin && !username && !password;
}

/** Whether the main process may trust who sent a message. */
export function isOwnRendererFrame(
  { topFrame, frameAddress }: Pick<MessageSender, 'topFrame' | 'frameAddress'>,
  location: RendererLocation,
): boolean {
  return topFrame && isRendererDocument(frameAddress, location);
}
