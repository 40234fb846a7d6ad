import '../theme.css';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { OverlayScrollbar } from '../kit/scrollbars/overlay-scrollbar.tsx';
import { Toaster } from '../kit/toaster.tsx';
import { Root } from '../shell/start/root.tsx';
// The application reads it later, which would count as time of the first test.
import '../shell/workspace/workspace.tsx';
import { main } from './fake-bridge.ts';

/** Draws the whole interface for a test, over a main process that answers as told. */
export async function openApp(answers: Parameters<typeof main.reset>[0] = {}): Promise<void> {
  main.reset(answers);
  const root = document.createElement('div');
  root.id = 'root';
  document.body.replaceChildren(root);
  await render(
    <>
      <Root />
      <Toaster />
      <OverlayScrollbar />
    </>,
    { container: root },
  );
}

export const messageField = page.getByRole('textbox', { name: 'Сообщение', exact: true });
