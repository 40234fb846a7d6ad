/*
 * Runs the card in a browser against a fake bridge through one update: deferred at first, then
 * insisted on twice, with a failure and then a success.
 */
import '../../theme.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { UpdateOutcome } from '../../../shared/update-state.ts';
import { main } from '../../testing/fake-bridge.ts';
import { UpdateCard } from './update-card.tsx';

test('an update waits for the answer unless one insists, and says why it fails', async () => {
  // The fake reads this variable at each call, so assigning it later makes the same button
  // succeed.
  let outcome: UpdateOutcome = { ok: false, message: 'Не удалось запустить установку обновления.' };
  // Shared by both states the fake sends: `waiting` is false at first, and true once deferring
  // pushes `updateChanged`, which gives the card its waiting title.
  const ready = { phase: 'ready', version: '2.0.0', delivery: 'install' } as const;
  main.reset({
    answers: {
      updateState: () => ({ ...ready, waiting: false }),
      updateApply: () => outcome,
      updateApplyWhenIdle: () => main.push('updateChanged', { ...ready, waiting: true }),
    },
  });
  // With one turn running, the first press defers; the empty `updateApply` list below confirms it.
  await render(<UpdateCard runningTurns={1} />);
  await userEvent.click(page.getByRole('button', { name: 'Обновить' }));
  await expect.element(page.getByRole('region', { name: 'Обновится после ответа' })).toBeVisible();
  expect(main.received('updateApply')).toEqual([]);

  const now = page.getByRole('button', { name: 'Обновить сейчас' });
  await userEvent.click(now);
  await expect.element(page.getByRole('tooltip')).toHaveTextContent(outcome.message);
  outcome = { ok: true };
  await userEvent.click(now);
  await expect.element(page.getByRole('tooltip')).not.toBeInTheDocument();
  // The failed press and the one that worked; the deferred press added none.
  expect(main.received('updateApply')).toHaveLength(2);
});
