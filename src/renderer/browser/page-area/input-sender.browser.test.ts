/*
 * Checks the order and the grouping in which inputs leave the sender, with a spy in place of the
 * real sending. Each expected call is one batch.
 */
import { expect, test, vi } from 'vitest';
import type { WebInput } from '../../../platform/messages/web-view.ts';
import { createInputSender } from './input-sender.ts';

const HELD = { alt: false, control: false, meta: false, shift: false };
const pointer = (type: 'move' | 'down', x: number): WebInput => ({
  ...{ kind: 'pointer', type, x, y: 0, button: 0, buttons: 0, clicks: 1 },
  ...HELD,
});
const paste = (text: string): WebInput => ({ kind: 'paste', text, html: '', image: null });

test('only the latest move of a frame leaves, before the press that follows it', async () => {
  const send = vi.fn(async (_inputs: readonly WebInput[]) => null);
  const { add } = createInputSender(send);
  for (const x of [1, 2, 3]) add(pointer('move', x));
  // Moves alone only ask for an animation frame, so nothing has left yet.
  expect(send).not.toHaveBeenCalled();
  add(pointer('down', 3));
  expect(send.mock.calls).toEqual([[[pointer('move', 3), pointer('down', 3)]]]);
  // No press follows this one, so it leaves by itself with the next frame.
  add(pointer('move', 4));
  await vi.waitFor(() => expect(send).toHaveBeenLastCalledWith([pointer('move', 4)]));
});

test('nothing overtakes a long paste, nor one that is still read', async () => {
  let finish = () => {};
  const taken = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const send = vi.fn((_inputs: readonly WebInput[]) => taken);
  const { add, addLater } = createInputSender(send);
  // The sender is held until this promise settles, and then the paste is put in front of the
  // letter that was added after it.
  addLater(Promise.resolve(paste('рисунок')));
  add({ kind: 'text', text: 'а' });
  expect(send).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith([paste('рисунок'), { kind: 'text', text: 'а' }]));
  // The batch with the paste is still on its way, so this letter waits until `taken` resolves.
  add({ kind: 'text', text: 'б' });
  expect(send).toHaveBeenCalledOnce();
  finish();
  await vi.waitFor(() => expect(send).toHaveBeenLastCalledWith([{ kind: 'text', text: 'б' }]));
});
