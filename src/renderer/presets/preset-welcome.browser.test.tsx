/*
 * Drives an empty preset chat in a browser, with a fake bridge in place of the main process.
 * openPresetChat sets the answers, makes a fresh connector list and renders the thread inside its
 * providers. The API answer is built on each request from the statuses object, so a test that
 * holds on to that object can change a connector's status and let the next reread find it.
 */
import '../theme.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { connecting } from '../connectors/connect-waits.ts';
import { createConnectorList } from '../connectors/connector-list.ts';
import { useConnect } from '../connectors/key/use-connect.tsx';
import { Thread } from '../shell/workspace/session/thread-view.tsx';
import { main } from '../testing/fake-bridge.ts';
import { MEETINGS as PRESET } from '../testing/sample-presets.ts';
import { createThreadRuntime } from '../thread-runtime/thread-runtime.ts';
import { ThreadRuntimeProvider } from '../thread-runtime/use-thread.ts';
import { PresetConnectionsProvider, usePresetConnections } from './use-preset-connections.ts';

const connector = (slug: string, status: string) => ({
  ...{ id: slug, slug, name: slug === 'crm' ? 'CRM' : 'Календарь', authMode: 'per_user', tools: [] },
  connection: { status },
});

function PresetChat() {
  const connectors = CONNECTORS;
  const { connect, keyDialog } = useConnect(connectors, () => {});
  return (
    <PresetConnectionsProvider value={usePresetConnections(PRESET, connectors, connect)}>
      <div className="flex h-dvh flex-col">
        <Thread disabled={false} placeholder="" preset={PRESET} />
      </div>
      {keyDialog}
    </PresetConnectionsProvider>
  );
}

/**
 * PresetChat reads this as it renders, so openPresetChat has to replace it before the render;
 * otherwise a test would start with the views of the one before.
 */
let CONNECTORS = createConnectorList();

/**
 * The second argument adds fields to the calendar's view, such as the key it asks for. The CRM is
 * active throughout.
 */
async function openPresetChat(statuses: { calendar: string }, calendar: object = {}): Promise<void> {
  main.reset({
    answers: {
      apiRequest: () => ({
        outcome: 'response',
        status: 200,
        body: {
          connectors: [{ ...connector('calendar', statuses.calendar), ...calendar }, connector('crm', 'active')],
        },
      }),
    },
  });
  CONNECTORS = createConnectorList();
  const { state } = connecting;
  // The sign-in state belongs to a module and outlasts the render, so a wait left pending here
  // would reach the next test.
  onTestFinished(() => connecting.set(state));
  const runtime = createThreadRuntime({ adapter: { async *run() {} } });
  await render(
    <ThreadRuntimeProvider value={runtime}>
      <PresetChat />
    </ThreadRuntimeProvider>,
  );
}

test('a prompt of the preset stands in the field, with its gap selected', async () => {
  await openPresetChat({ calendar: 'active' });
  const chip = page.getByRole('button', { name: 'Составить повестку' });
  await userEvent.click(chip);
  // Typing replaces the selected gap. The field then no longer equals the prompt, which is why the
  // chip isn't pressed any more.
  await userEvent.keyboard('отпуска');
  await expect.element(page.getByRole('textbox', { name: 'Сообщение' })).toHaveValue('Составь повестку. Тема: отпуска');
  await expect.element(chip).toHaveAttribute('aria-pressed', 'false');
  await expect.element(page.getByText('Подключения')).not.toBeInTheDocument();
});

test('a connector of the preset is connected at its service, and goes from the list once it is there', async () => {
  const statuses = { calendar: 'not_connected' };
  await openPresetChat(statuses);
  const connect = page.getByRole('button', { name: 'Подключить Календарь' });
  main.answers.connectorConnect = () => ({ ok: false, code: 'browser_refused' });
  await userEvent.click(connect);
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Браузер не открылся/);

  // The same button is used again with another answer: the alert of the first attempt has to give
  // way to the waiting line.
  main.answers.connectorConnect = () => ({ ok: true, expiresAt: null });
  await userEvent.click(connect);
  await expect.element(page.getByText('Ждём подтверждения в браузере')).toBeVisible();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  statuses.calendar = 'active';
  // Focus makes the hook reread the list, so the status must have changed before it. With both
  // connectors active, the whole section goes.
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(page.getByText('Подключения').query()).toBeNull());
});

test('a connector that wants a key asks for it in the chat', async () => {
  await openPresetChat({ calendar: 'not_connected' }, { personalAccess: { fields: [{ id: 'key', label: 'Ключ' }] } });
  await userEvent.click(page.getByRole('button', { name: 'Подключить Календарь' }));
  const dialog = page.getByRole('dialog', { name: 'Подключить · Календарь' });
  await expect.element(dialog.getByLabelText('Ключ', { exact: true })).toHaveFocus();
  // While the dialog is merely open, no request to connect has gone to the main process.
  expect(main.received('connectorConnect')).toEqual([]);
});
