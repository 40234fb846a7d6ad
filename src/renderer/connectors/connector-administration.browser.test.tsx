import '../theme.css';
import { useMemo, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { AdminRequest } from '../../shared/server-requests.ts';
import { Toaster } from '../kit/toaster.tsx';
import { main } from '../testing/fake-bridge.ts';
import { accessOf, schemeTemplate } from '../wording/access-schemes.ts';
import { readConnectorRecords } from './connector-records.ts';
import { NewConnector } from './form/new-connector.tsx';
import { ConnectorPage } from './page/connector-page.tsx';
import { connectorRows } from './rows/connector-rows.ts';
import { useConnectorChanges } from './tab/use-connector-changes.ts';

const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });

const answer = (status: number, body: unknown): BoxReply => ({ outcome: 'response', status, body });

/** The server's side of the administration, by operation. */
function administration(
  answers: Partial<Record<AdminRequest['operation'], (request: AdminRequest) => BoxReply | Promise<BoxReply>>>,
) {
  const asked = (operation: string) => main.received('adminRequest').filter((each) => each.operation === operation);
  main.reset({
    answers: { adminRequest: (request: AdminRequest) => answers[request.operation]?.(request) ?? answer(404, {}) },
  });
  return asked;
}

const RECORD = {
  ...{
    id: 'crm',
    name: 'CRM',
    slug: 'crm',
    authMode: 'per_user',
    personalAccess: accessOf('bearer', schemeTemplate('bearer')),
  },
  ...{ config: { url: 'https://crm.example' }, scope: { kind: 'group', groupId: 'sales' }, probe: { status: 'ok' } },
  secret: { present: true },
};
const GROUPS = [
  { id: 'sales', name: 'Продажи', members: 2 },
  { id: 'hr', name: 'Кадры', members: 1 },
];

interface HostProps {
  readonly name?: string;
  readonly onMove?: (scope: object) => Promise<boolean>;
}

/** The tab around the page of a connector, as far as the page needs one. */
function PageHost({ name = 'CRM', onMove = async () => true }: HostProps) {
  const [isOpen, setOpen] = useState(true);
  const { saveEdit } = useConnectorChanges(() => {});
  const records = useMemo(() => readConnectorRecords({ connectors: [{ ...RECORD, name }] }), [name]);
  const [row] = connectorRows([], records);
  return (
    <>
      {isOpen && (
        <ConnectorPage
          {...{ row: row!, record: records[0]!, groups: GROUPS, onSave: saveEdit, onMove }}
          {...{ action: null, users: [], canManage: true, busy: false, progress: null, selfId: 'anna' }}
          onProbe={() => {}}
          onApplied={() => {}}
          onBack={() => setOpen(false)}
          onGiveUp={() => {}}
        />
      )}
      <Toaster />
    </>
  );
}

test('a half-written connector is given up only when asked, survives a refusal, and waits for its person without its key', async () => {
  administration({});
  const onCreate = vi.fn(async (_body: object) => false);
  const props = { groups: GROUPS, busy: false, progress: null, onGiveUp: () => {}, onCreate };
  const screen = await render(<NewConnector {...props} selfId="anna" />);
  await userEvent.click(button('Добавить'));
  await expect.element(field('Название для сотрудников')).toHaveFocus();
  await userEvent.keyboard('Склад');
  await userEvent.fill(field('Ярлык'), 'stock');
  await userEvent.fill(field('Адрес сервиса MCP'), 'https://stock.example');
  await userEvent.fill(page.getByLabelText('Ключ для общего доступа', { exact: true }), 'top-secret');
  await userEvent.click(button('Добавить'));
  expect(onCreate.mock.calls[0]?.[0]).toMatchObject({ name: 'Склад', secret: 'top-secret' });
  await expect.element(field('Ярлык')).toHaveValue('stock');

  await userEvent.click(button('Свернуть'));
  await userEvent.click(button('Остаться'));
  await expect.element(field('Ярлык')).toHaveValue('stock');
  await expect.poll(() => JSON.stringify(localStorage)).toContain('stock');
  expect(JSON.stringify(localStorage)).not.toContain('top-secret');

  await screen.rerender(<NewConnector {...props} key="another" selfId="boris" />);
  await expect.element(field('Ярлык')).not.toBeInTheDocument();
  await screen.rerender(<NewConnector {...props} key="again" selfId="anna" />);
  await expect.element(field('Ярлык')).toHaveValue('stock');
  await userEvent.click(button('Отмена'));
  await userEvent.click(button('Уйти'));
  await expect.element(button('Добавить')).toHaveFocus();
  await screen.rerender(<NewConnector {...props} key="last" selfId="anna" />);
  await expect.element(field('Ярлык')).not.toBeInTheDocument();
});

test('a changed connector keeps what is typed while others save it, tells whom it hits, and moves only after it was saved', async () => {
  const asked = administration({
    connectorImpact: () => answer(200, { affected: 3 }),
    connectorGrants: () => answer(200, { grants: [{ id: '1' }, { id: '2' }] }),
    connectorsList: () => answer(200, { connectors: [{ ...RECORD, name: 'Переименован' }] }),
    connectorUpdate: () => answer(isSaved ? 200 : 503, {}),
  });
  let isSaved = false;
  const onMove = vi.fn(async (_scope: object) => true);
  const screen = await render(<PageHost {...{ onMove }} />);
  await userEvent.click(page.getByRole('tab', { name: 'Настройки' }));
  await userEvent.fill(field('Назначение (необязательно)'), 'Сделки');
  await screen.rerender(<PageHost {...{ onMove }} name="Переименован" />);
  await expect.element(field('Название для сотрудников')).toHaveValue('CRM');
  expect(asked('connectorImpact')).toEqual([]);
  await userEvent.type(field('Адрес сервиса MCP'), '/mcp');
  await expect.element(page.getByText(/^Подключённых людей: 3\./)).toBeVisible();
  expect(asked('connectorImpact')).toHaveLength(1);

  await userEvent.click(button('Заменить: Ключ для общего доступа'));
  await userEvent.keyboard('top-secret');

  await userEvent.click(page.getByRole('combobox', { name: 'Чьё это' }));
  await userEvent.click(page.getByRole('option', { name: 'Отдел «Кадры»' }));
  const move = async () => {
    await userEvent.click(button('Сохранить'));
    await expect.element(page.getByText(/Отдел «Продажи» → Отдел «Кадры».*сняты: 2\.$/)).toBeVisible();
    await userEvent.click(button('Перенести'));
  };
  await move();
  await expect.poll(() => asked('connectorUpdate')).toHaveLength(1);
  expect(onMove).not.toHaveBeenCalled();
  isSaved = true;
  await move();
  await expect.poll(() => onMove.mock.calls).toEqual([[{ kind: 'group', groupId: 'hr' }, 'crm']]);
  expect(asked('connectorUpdate').at(-1)).toMatchObject({
    params: { id: 'crm' },
    body: { description: 'Сделки', config: { url: 'https://crm.example/mcp' }, secret: 'top-secret' },
  });
  await expect.element(page.getByText('Ключ задан')).toBeVisible();
  await screen.rerender(<PageHost {...{ onMove }} name="Сохранён" />);
  await expect.element(field('Название для сотрудников')).toHaveValue('Сохранён');
});

test('whoever saves a field second is asked, and overwrites only what they have seen', async () => {
  let stored = { ...RECORD, config: { url: 'https://new.example', timeoutMs: 9000 }, slug: 'deals' };
  let conflicts = 0;
  const asked = administration({
    connectorsList: () => answer(200, { connectors: [stored] }),
    connectorUpdate({ body }) {
      conflicts -= 1;
      if (conflicts >= 0) return answer(409, { error: 'conflict' });
      stored = { ...stored, ...(body as object) };
      return answer(200, stored);
    },
  });
  await render(<PageHost />);
  await userEvent.click(page.getByRole('tab', { name: 'Настройки' }));
  await userEvent.fill(field('Адрес сервиса MCP'), 'https://mine.example');
  await userEvent.click(button('Сохранить'));
  const question = (text: string) => page.getByRole('dialog').getByText(text);
  await expect.element(question('Адрес сервиса MCP — «https://new.example». Если')).toBeVisible();
  await userEvent.click(button('Отмена').last());
  await expect.element(field('Адрес сервиса MCP')).toHaveValue('https://mine.example');
  expect(asked('connectorUpdate')).toEqual([]);

  await userEvent.click(button('Сохранить'));
  stored = { ...stored, config: { ...stored.config, url: 'https://newest.example' } };
  await userEvent.click(button('Сохранить моё'));
  await expect.element(question('https://newest.example')).toBeVisible();
  conflicts = 1;
  await userEvent.click(button('Сохранить моё'));
  await expect.poll(() => asked('connectorUpdate')).toHaveLength(2);
  // Neither the new slug nor the new timeout is taken back.
  expect(asked('connectorUpdate').at(-1)?.body).toEqual({ config: { url: 'https://mine.example', timeoutMs: 9000 } });
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();

  // What the author has saved a moment ago is nobody else's, though the list hasn't been read anew.
  await expect.element(button('Сохранить')).toHaveAttribute('aria-disabled', 'true');
  await userEvent.fill(field('Адрес сервиса MCP'), 'https://crm.example');
  await userEvent.click(button('Сохранить'));
  await expect.poll(() => asked('connectorUpdate')).toHaveLength(3);
  expect(asked('connectorUpdate').at(-1)?.body).toEqual({ config: { url: 'https://crm.example', timeoutMs: 9000 } });
});

test('what others have changed while the author was signed out is asked about, too', async () => {
  const asked = administration({
    connectorsList: () => answer(200, { connectors: [{ ...RECORD, name: 'Чужое' }] }),
    connectorUpdate: () => answer(200, {}),
  });
  const screen = await render(<PageHost key="before" />);
  await userEvent.click(page.getByRole('tab', { name: 'Настройки' }));
  await userEvent.fill(field('Название для сотрудников'), 'Моё');
  await screen.rerender(<PageHost key="after" name="Чужое" />);
  await expect.element(field('Название для сотрудников')).toHaveValue('Моё');
  await userEvent.click(button('Сохранить'));
  await expect.element(page.getByRole('dialog').getByText('Название для сотрудников — «Чужое»')).toBeVisible();
  expect(asked('connectorUpdate')).toEqual([]);
  await userEvent.click(button('Сохранить моё'));
  await expect.poll(() => asked('connectorUpdate').map(({ body }) => body)).toEqual([{ name: 'Моё' }]);
});

test('tools are approved for what they say; the rest goes on when their page is closed, and a toast names what failed', async () => {
  const texts = ['Читает', 'Пишет', 'Удаляет'];
  const release: (() => void)[] = [];
  const approved: unknown[] = [];
  const asked = administration({
    connectorTools: () =>
      answer(200, {
        tools: texts.map((text, index) => ({
          id: `t${index}`,
          name: `tool_${index}`,
          description: text,
          contentHash: text,
        })),
      }),
    async connectorToolPatch({ body }) {
      await new Promise<void>((resolve) => release.push(resolve));
      const { contentHash } = body as { contentHash: string };
      if (!texts.includes(contentHash)) return answer(409, { error: 'tool_changed' });
      approved.push(contentHash);
      return answer(200, {});
    },
  });
  await render(<PageHost />);
  const approve = async () => {
    await userEvent.click(button('Одобрить выделенное'));
    await userEvent.click(button('Одобрить'));
    await expect.poll(() => release.length).toBe(1);
  };
  await userEvent.click(page.getByRole('checkbox', { name: 'tool_1' }));
  texts[1] = 'Пишет всем';
  await approve();
  release.shift()?.();
  await expect.element(page.getByText(/^Не вышло с tool_1: Инструмент изменился/)).toBeVisible();
  await expect.element(page.getByText('Пишет всем')).toBeVisible();

  await userEvent.click(button('Выделить все'));
  texts[0] = 'Читает всё';
  await approve();
  await userEvent.click(button('Коннекторы. Назад к списку коннекторов'));
  for (const _ of texts) {
    await expect.poll(() => release.length).toBe(1);
    release.shift()?.();
  }
  await expect.element(page.getByText(/Не вышло с tool_0: Инструмент изменился/)).toBeVisible();
  expect(approved).toEqual(['Пишет всем', 'Удаляет']);
  expect(asked('connectorToolPatch')).toHaveLength(4);
});
