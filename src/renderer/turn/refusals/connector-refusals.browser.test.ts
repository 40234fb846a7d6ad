/*
 * Opens a thread in which one connector refuses calls in two answers, and checks the cards and the
 * bar, first without and then with a handler for opening connectors.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { answered, openThread } from '../../testing/open-thread.tsx';
import { connector } from '../../testing/sample-connectors.ts';
import { call, read, text } from '../../testing/test-parts.ts';

const CRM = connector('crm', 'active');
const refused = () => call('orvanta_crm-find_deals', {}, { isError: true, result: 'unauthorized: no' });
/**
 * Three refusals make two cards: the repeat within the first answer is dropped, while the second
 * answer tells it again.
 */
const ANSWERS = [answered([read('a'), refused(), refused(), text('Не вышло')]), answered([refused(), text('Опять')])];

const cards = page.getByText('Подключите коннектор заново — прежний доступ больше не работает.');
const bar = page.getByRole('status').filter({ hasText: 'Доступ к «CRM» больше не принимают' });
const button = page.getByRole('button', { name: 'Подключить заново' });

test('each answer tells once why a connector refused, with a way there only where one exists', async () => {
  const { unmount } = await openThread(ANSWERS, { connectors: [CRM] });
  await expect.element(cards).toHaveLength(2);
  await expect.element(button).not.toBeInTheDocument();
  await expect.element(bar).not.toBeInTheDocument();
  // The locators search the whole page, so the first thread has to go before the second one opens.
  await unmount();

  const onOpenConnector = vi.fn();
  await openThread(ANSWERS, { connectors: [CRM], onOpenConnector });
  await userEvent.click(button.first());
  await userEvent.click(bar.getByRole('button', { name: 'Подключить заново' }));
  // One call for each click, both with the connector's id and not its slug.
  expect(onOpenConnector.mock.calls).toEqual([['id-crm'], ['id-crm']]);
  await userEvent.click(bar.getByRole('button', { name: 'Понятно' }));
  await expect.element(bar).not.toBeInTheDocument();
  // Taking note removes the bar alone.
  await expect.element(cards).toHaveLength(2);
});
