import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { ErrorBoundary } from './errors/error-boundary.tsx';
import { installRendererLogging } from './errors/renderer-logging.ts';
import { OverlayScrollbar } from './kit/scrollbars/overlay-scrollbar.tsx';
import { Toaster } from './kit/toaster.tsx';
import { takeUpPage } from './shell/start/load-anew.ts';
import { Root } from './shell/start/root.tsx';

installRendererLogging();

const root = document.getElementById('root');
if (root === null) throw new Error('Renderer root element is missing');

/** What could not be drawn may have been a part of the page that could not be read: only a new page asks for it again. */
const loadPageAnew = () => location.reload();

const state = takeUpPage();
// The boundary reports what it catches itself; React would write it to the console, and so to the log, once more.
const drawing = createRoot(root, { onCaughtError() {} });
// At once: until this script has run, the window still shows the page before this one.
flushSync(() =>
  drawing.render(
    <>
      <ErrorBoundary onReturn={loadPageAnew}>
        <Root before={state} />
      </ErrorBoundary>
      <Toaster />
      <OverlayScrollbar />
    </>,
  ),
);
