import { createRoot } from 'react-dom/client';
import { OverlayScrollbar } from './kit/scrollbars/overlay-scrollbar.tsx';
import { Toaster } from './kit/toaster.tsx';
import { ErrorBoundary } from './shell/start/error-boundary.tsx';
import { installRendererLogging } from './shell/start/renderer-logging.ts';
import { Root } from './shell/start/root.tsx';

installRendererLogging();

const root = document.getElementById('root');
if (root === null) throw new Error('Renderer root element is missing');

// The boundary reports what it catches itself; React would write it to the console, and so to the log, once more.
createRoot(root, { onCaughtError() {} }).render(
  <>
    <ErrorBoundary>
      <Root />
    </ErrorBoundary>
    <Toaster />
    <OverlayScrollbar />
  </>,
);
