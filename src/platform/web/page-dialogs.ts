/*
 * Passes alert and confirm boxes to the guard and answers the other kinds at once. The question
 * being asked is kept in `open`; another box, a closed one or the end of the session aborts it,
 * and its answer is then dropped.
 */
import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import type { WebDialog, WebGuard, WebPage, WebPageEvent } from './web-pages.ts';

interface DialogNeeds {
  readonly session: ProtocolSession;
  readonly guard: Pick<WebGuard, 'answerDialog'>;
  readonly page: WebPage;
  readonly raise: (event: WebPageEvent) => void;
}

/** Until a script's box is answered, its page stands still. */
export function answerDialogs({ session, guard, page, raise }: DialogNeeds): void {
  let open: AbortController | null = null;
  const settle = () => {
    open?.abort();
    open = null;
  };
  // Refused when the page has left in the meantime.
  const answer = (accept: boolean) => void session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});

  const ask = async (dialog: WebDialog) => {
    const asked = new AbortController();
    open = asked;
    const accept = await guard.answerDialog(page, dialog, asked.signal).catch(() => false);
    // The guard may answer after the abort, and that answer would reach whichever box is open by
    // then.
    if (!asked.signal.aborted) answer(accept);
  };

  session.on('Page.javascriptDialogOpening', ({ type: kind, message, url }) => {
    settle();
    // A beforeunload box is accepted, so leaving goes on; a prompt is dismissed and reported.
    if (kind === 'alert' || kind === 'confirm') void ask({ kind, message, origin: originOf(url) });
    else answer(kind === 'beforeunload');
    if (kind === 'prompt') raise({ kind: 'permission-refused', permission: 'prompt' });
  });
  session.on('Page.javascriptDialogClosed', settle);
  session.onClosed(settle);
}

function originOf(address: string): string | null {
  // Opaque origins read "null", as for `data:text/html,x`; an address that doesn't parse ends up
  // the same.
  const origin = URL.parse(address)?.origin ?? 'null';
  return origin === 'null' ? null : origin;
}
