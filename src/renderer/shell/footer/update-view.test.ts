/*
 * Runs a table of update states, server flags and counts of running answers through updateView,
 * and checks each result as one string of tone, button label and command. Titles, hints and the
 * look of the button are not checked.
 */
import { expect, test } from 'vitest';
import type { UpdateState } from '../../../shared/update-state.ts';
import { updateView } from './update-view.ts';

/**
 * Spread last, `more` overrides the defaults, so `ready({ waiting: true })` differs from a plain
 * install in that field alone.
 */
const ready = (more: object = {}): UpdateState => ({
  ...{ phase: 'ready', version: '2.0.0', delivery: 'install', waiting: false },
  ...more,
});
const downloading: UpdateState = { phase: 'downloading', version: '2.0.0', percent: 40 };

test.each<[string, UpdateState, { boxNewer?: boolean; turns?: number }, string | null]>([
  ['nothing new', { phase: 'none' }, {}, null],
  ['an update on its way to a server that needs it', downloading, { boxNewer: true }, null],
  ['a newer server and no update', { phase: 'none' }, { boxNewer: true }, 'warning: Обновить → null'],
  ['an update', ready(), {}, 'primary: Обновить → apply'],
  ['an update while answers are written', ready(), { turns: 1 }, 'primary: Обновить → defer'],
  ['an update that the server needs', ready(), { boxNewer: true }, 'warning: Обновить → apply'],
  ['an update that waits', ready({ waiting: true }), { turns: 1 }, 'waiting: Обновить сейчас → apply'],
  ['a link, whatever runs', ready({ delivery: 'link' }), { turns: 1 }, 'primary: Скачать → apply'],
])('%s', (_, state, { boxNewer = false, turns = 0 }, told) => {
  const view = updateView(state, boxNewer, turns);
  // A null view is compared as null itself, while a null command inside a view is printed as the
  // text "null".
  expect(view && `${view.tone}: ${view.button.label} → ${view.button.command}`).toBe(told);
});
