/*
 * Checks in a browser that useKnownPages takes a chat's title from the list fetched last, not from
 * the one that entered the cache last. The cache is filled through the fake bridge before the hook
 * is rendered.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { success } from '../../../shared/result.ts';
import { createSidebarQueryClient } from '../../state/query-client.ts';
import { main } from '../../testing/fake-bridge.ts';
import { thread } from '../../testing/sample-chats.ts';
import { useKnownPages } from './known-pages.ts';
import { serverThreadsQuery } from './server-threads.ts';

test('a chat is as the list that was read last tells it, whichever was opened first', async () => {
  const cache = createSidebarQueryClient();
  // With `staleTime: 0` the second read of a section asks the bridge again instead of giving the
  // cached page.
  const read = (section: string, title: string) => {
    const items = [thread('plan', { info: { title } })];
    const page = { items, next_cursor: null, onServer: ['plan'], deleting: [], parked: [], waiting: [] };
    main.reset({ answers: { chatListThreads: () => success(page) } });
    return cache.fetchInfiniteQuery({ ...serverThreadsQuery({ section }), staleTime: 0 });
  };
  await read('ungrouped', 'План');
  await read('all', 'План');
  // 'ungrouped' keeps its earlier place in the cache, ahead of 'all'. Without the sort by mark,
  // the old title from 'all' would come last and win.
  await read('ungrouped', 'План на май');
  const wrapper = ({ children }: { readonly children: ReactNode }) => (
    <QueryClientProvider client={cache}>{children}</QueryClientProvider>
  );
  const { result } = await renderHook(() => useKnownPages({ section: 'all' }), { wrapper });
  expect(result.current?.flatMap(({ items }) => items.map(({ info }) => info.title))).toEqual(['План на май']);
});
