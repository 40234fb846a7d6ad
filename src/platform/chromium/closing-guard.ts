import type { ProtocolSession } from './protocol.ts';

interface ClosingGuardNeeds {
  readonly session: ProtocolSession;
  readonly topFrameId: string;
  /** Must answer at once: a moment later Chromium darkens the page and shows a question of its own. */
  readonly mayClose: () => boolean;
  /** The platform itself is loading another document. */
  readonly isLoading: () => boolean;
}

/** Every document objects to being left; this answers in the person's place. */
export function guardClosing({ session, topFrameId, mayClose, isLoading }: ClosingGuardNeeds): void {
  // Chromium asks the same question for a closed window and for a new document, but announces only the latter.
  let leaving = false;
  session.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
    if (frameId === topFrameId && disposition === 'currentTab') leaving = true;
  });
  session.on('Page.frameClearedScheduledNavigation', ({ frameId }) => {
    if (frameId === topFrameId) leaving = false;
  });
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    const accept = leaving || isLoading() || mayClose();
    // Refused when the page is gone, or when a test's own debugger was quicker.
    session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
  });
}
