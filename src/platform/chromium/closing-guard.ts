import type { ProtocolSession } from './protocol.ts';

interface ClosingGuardNeeds {
  readonly session: ProtocolSession;
  readonly topFrameId: string;
  /** Must answer at once: a moment later Chromium darkens the page and shows a question of its own. */
  readonly mayClose: () => boolean;
}

/** Every document objects to being left; this answers in the person's place. */
export function guardClosing({ session, topFrameId, mayClose }: ClosingGuardNeeds): void {
  // Chromium asks the same question for a closed window and for a new document, but announces only the latter.
  let navigating = false;
  const begin = ({ frameId }: { frameId: string }) => {
    if (frameId === topFrameId) navigating = true;
  };
  const end = ({ frameId }: { frameId: string }) => {
    if (frameId === topFrameId) navigating = false;
  };
  session.on('Page.frameRequestedNavigation', (request) => {
    if (request.disposition === 'currentTab') begin(request);
  });
  session.on('Page.frameStartedNavigating', begin);
  session.on('Page.navigatedWithinDocument', end);
  session.on('Page.frameStoppedLoading', end);
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    const accept = navigating || mayClose();
    // Refused when the page is gone, or when a test's own debugger was quicker.
    session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
  });
}
