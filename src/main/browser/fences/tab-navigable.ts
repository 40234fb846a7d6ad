/** Chromium's own viewer of PDF files is a frame of this origin, which loads parts from the other. */
const PDF_VIEWER = 'chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai';
const PDF_VIEWER_PARTS = 'chrome://resources';

const ORIGIN = /^[\w-]+:\/\/[^/?#]*/;
const originOf = (address: string) => ORIGIN.exec(address)?.[0] ?? '';

export const isPdfViewer = (address: string) => [PDF_VIEWER, PDF_VIEWER_PARTS].includes(originOf(address));

/** Whether a page of the browser, or a frame in it, may have a document of this address. */
export function isTabNavigable(address: string, mainFrame: boolean): boolean {
  if (address === 'about:blank') return true;
  if (!mainFrame && address === 'about:srcdoc') return true;
  if (!URL.canParse(address)) return false;
  const { protocol } = new URL(address);
  if (/^https?:$/.test(protocol)) return true;
  return !mainFrame && (/^(data|blob):$/.test(protocol) || originOf(address) === PDF_VIEWER);
}
