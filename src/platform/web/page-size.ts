import { setTimeout as wait } from 'node:timers/promises';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import type { WebView } from './web-pages.ts';

/** Chromium never answers when the document leaves in the middle. */
const PATIENCE_MS = 1000;

type Picture = ProtocolMapping.Commands['Page.captureScreenshot']['paramsType'][0];

/** The size of a page, and the pictures that are taken of it: these know it best. */
export interface PageSize {
  set(session: ProtocolSession, view: WebView): Promise<void>;
  /** In base64. */
  capture(session: ProtocolSession, picture: Picture): Promise<string>;
}

export function createPageSize(): PageSize {
  let size = { width: 0, height: 0, deviceScaleFactor: 0 };
  /** One that began before another is done would put back what that one had. */
  let last: Promise<unknown> = Promise.resolve();
  const apply = async (session: ProtocolSession) => {
    await session.send('Emulation.setDeviceMetricsOverride', { ...size, mobile: false });
  };
  const take = async (session: ProtocolSession, picture: Picture) => {
    const before = size;
    const { data } = await session.send('Page.captureScreenshot', picture);
    // When it is done, Chromium puts the size back that the page had when it began.
    if (size !== before) await apply(session);
    return data;
  };
  return {
    set(session, { width, height, scale: deviceScaleFactor = 0 }) {
      size = { width: Math.max(1, Math.round(width)), height: Math.max(1, Math.round(height)), deviceScaleFactor };
      return apply(session);
    },
    capture(session, picture) {
      const taken = last.then(() => take(session, picture));
      last = Promise.race([taken.catch(() => {}), wait(PATIENCE_MS, null, { ref: false })]);
      return taken;
    },
  };
}
