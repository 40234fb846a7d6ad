import '../theme.css';
import { cleanup, render } from 'vitest-browser-react';
import { connecting } from '../connectors/connect-waits.ts';
import { closeCover } from '../cover/cover-store.ts';
import { OverlayScrollbar } from '../kit/scrollbars/overlay-scrollbar.tsx';
import { clearToasts } from '../kit/toast-store.ts';
import { Toaster } from '../kit/toaster.tsx';
import { closeBugReport } from '../settings/bug-report/bug-report-opening.ts';
import { closeSettings } from '../settings/settings-opening.ts';
import { takeUpPage } from '../shell/start/load-anew.ts';
import { Root } from '../shell/start/root.tsx';
// The application reads it later, which would count as time of the first test.
import '../shell/workspace/workspace.tsx';
import { main } from './fake-bridge.ts';

/** Draws the whole interface for a test, over a main process that answers as told. */
export async function openApp(answers: Parameters<typeof main.reset>[0] = {}): Promise<void> {
  main.reset(answers);
  clearToasts();
  await drawApp();
}

// The page of a test has to stay: its interface begins anew in it.
navigation.addEventListener('navigate', (leaving) => {
  if (leaving.navigationType !== 'reload') return;
  leaving.preventDefault();
  void drawApp();
});

async function drawApp(): Promise<void> {
  await cleanup();
  closeCover();
  closeSettings();
  closeBugReport();
  connecting.set({ waits: new Map(), starting: new Set(), note: null });
  const state = takeUpPage();
  const root = document.createElement('div');
  root.id = 'root';
  document.body.replaceChildren(root);
  await render(
    <>
      <Root before={state} />
      <Toaster />
      <OverlayScrollbar />
    </>,
    { container: root },
  );
}
