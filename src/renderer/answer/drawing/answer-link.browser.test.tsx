/*
 * Checks where a click on a link of an answer leads: to the chat's own browser, to the one
 * outside, or first to a question. A mock stands for the chat's browser, and the fake bridge
 * records what is sent outside, so each test compares the two lists of addresses.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { main } from '../../testing/fake-bridge.ts';
import { answered, openThread } from '../../testing/open-thread.tsx';
import { text } from '../../testing/test-parts.ts';
import { readLinkOpening, saveLinkOpening, useLinkOpening } from './link-opening.ts';

const SITE = 'https://example.org/';
const ANSWER = answered([text(`[Сайт](${SITE}), [почта](mailto:anna@example.org)`)]);
const site = page.getByRole('link', { name: 'Сайт' });
const question = page.getByRole('dialog', { name: 'Где открывать ссылки?' });
const outside = () => main.received('browserOpenLinkOutside');

// Storage and recorded calls outlive a test, so both are reset for the next.
beforeEach(() => {
  localStorage.clear();
  main.reset({ answers: { browserOpenLinkOutside: () => ({ ok: true, value: null }) as never } });
});

test('a link opens in the chat’s browser, unless that fails, or the person or the address wants it outside', async () => {
  const opener = vi.fn(async () => true);
  await openThread([ANSWER], { onOpenLinkInOrvanta: opener });
  await userEvent.click(site);
  await expect.poll(() => opener.mock.calls).toEqual([[SITE]]);
  expect(outside()).toEqual([]);

  await userEvent.click(site, { modifiers: ['Shift'] });
  await userEvent.click(page.getByRole('link', { name: 'почта' }));
  expect(opener).toHaveBeenCalledTimes(1);
  // When the opener reports failure, the same address must go outside, so the site stands twice in
  // the list below.
  opener.mockResolvedValue(false);
  await userEvent.click(site);
  await expect.poll(outside).toEqual([SITE, 'mailto:anna@example.org', SITE]);
});

test('who wants to be asked is asked at each link, until they have the answer remembered', async () => {
  // Mounted before the choice changes, to show at the end that a saved choice reaches components
  // already on the page.
  const { result: shownChoice } = await renderHook(useLinkOpening);
  saveLinkOpening('ask');
  const opener = vi.fn(async () => true);
  await openThread([ANSWER], { onOpenLinkInOrvanta: opener });
  await userEvent.click(site);
  await expect.element(question).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(site).toHaveFocus();
  // Closing the question opens nothing anywhere. The focus is back on the link, so Enter below
  // asks again.
  expect([opener.mock.calls, outside()]).toEqual([[], []]);

  const remember = question.getByRole('checkbox', { name: 'Запомнить выбор' });
  await userEvent.keyboard('{Enter}');
  // The box starts out ticked, so this click clears it, and the answer holds for this one link:
  // the setting stays `ask`.
  await userEvent.click(remember);
  await userEvent.click(question.getByRole('button', { name: 'В обычном браузере' }));
  await expect.poll(outside).toEqual([SITE]);
  expect(readLinkOpening()).toBe('ask');

  await expect.element(question).not.toBeInTheDocument();
  // A double click must leave one question open, and its answer must open the address once.
  await userEvent.dblClick(site);
  await expect.element(remember).toBeChecked();
  await userEvent.click(question.getByRole('button', { name: 'В браузере Orvanta' }));
  await expect.poll(() => opener.mock.calls).toEqual([[SITE]]);
  await expect.poll(() => shownChoice.current).toBe('orvanta');
});
