/*
 * Checks who owns the shared sink when two chat views are mounted over it. Each view has a runtime
 * of its own, so the attachment lists show which one took the chip.
 */
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { Attachment } from '../thread-runtime/attachment.ts';
import { createThreadRuntime } from '../thread-runtime/thread-runtime.ts';
import { type ComposerSink, useComposerSink } from './composer-sink.ts';

const CHIP: Attachment = {
  id: 'dashboard:sales:1',
  type: 'document',
  name: 'Продажи',
  contentType: 'application/x-orvanta-dashboard-block',
  status: { type: 'complete' },
  content: [],
};

const openView = async (sink: ComposerSink) => {
  const runtime = createThreadRuntime({ adapter: { async *run() {} } });
  const { unmount } = await renderHook(() => useComposerSink(sink, runtime, true));
  return { names: () => runtime.composer.state.attachments.map(({ name }) => name), unmount };
};

test('what others point at joins the newest chat view once, whichever view goes first', async () => {
  const sink: ComposerSink = { current: null };
  const older = await openView(sink);
  const newer = await openView(sink);
  await older.unmount();
  // The older view is gone by now, but its cleanup left the sink alone because the newer one had
  // replaced its function. The same chip goes in twice and has to appear once.
  sink.current?.(CHIP);
  sink.current?.(CHIP);
  // Nothing is awaited after the two calls, so the chip has to be in the state as soon as they
  // return.
  expect([older.names(), newer.names()]).toEqual([[], ['Продажи']]);
  await newer.unmount();
  expect(sink.current).toBeNull();
});
