import type { FrameProcess } from '../chromium/frame-processes.ts';
import type { DocumentNews, DocumentSign } from '../messages/document-news.ts';
import refusals from '../page/web/refuse-permissions.ts?script';
import documents from '../page/web/watch-document.ts?script';

const WORLD = 'site-watch';
const TELL_NEWS = 'tellSiteNews';
const TELL_PERMISSION = 'tellSitePermission';

const WATCH = `${documents}.watchDocument((news) => ${TELL_NEWS}(JSON.stringify(news)));`;
/** The site must not find the way by which this tells. */
const REFUSE = `{
  const tell = globalThis.${TELL_PERMISSION};
  delete globalThis.${TELL_PERMISSION};
  if (tell) ${refusals}.refusePermissions((permission) => tell(permission));
}`;

interface SiteListeners {
  readonly onSign: (sign: DocumentSign) => void;
  readonly onPermissionRefused: (permission: string) => void;
}

/** What Chromium would show of a site if it had a window, and doesn't tell by its protocol. */
export function watchSite({ session }: FrameProcess, { onSign, onPermissionRefused }: SiteListeners): void {
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === TELL_PERMISSION) onPermissionRefused(payload);
    if (name !== TELL_NEWS) return;
    const news = JSON.parse(payload) as DocumentNews;
    if (news.kind === 'sign') onSign(news.sign);
    else onPermissionRefused(news.what);
  });
  const script = { runImmediately: true };
  void Promise.all([
    session.send('Runtime.addBinding', { name: TELL_NEWS, executionContextName: WORLD }),
    session.send('Runtime.addBinding', { name: TELL_PERMISSION }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { ...script, source: WATCH, worldName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { ...script, source: REFUSE }),
  ]).catch(() => {}); // The frame has gone before its first script.
}
