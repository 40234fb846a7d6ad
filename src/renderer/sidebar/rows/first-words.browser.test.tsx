/*
 * Checks that stored first words survive a damaged entry and stay within their limit of 1000.
 */
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';

test('what is stored of new chats may be damaged, and is limited', async () => {
  const KEY = 'orvanta.first-words';
  const words = { birth: 'New chat', words: 'Привет' };
  const stored = Array.from({ length: 1000 }, (_, index) => [`chat-${index}`, words]);
  localStorage.setItem(KEY, JSON.stringify({ damaged: { birth: 7 }, ...Object.fromEntries(stored) }));
  // Imported only now, because the module reads the storage once, while it loads.
  const { useFirstWords } = await import('./first-words.ts');
  const { result } = await renderHook(() => useFirstWords());
  expect([...result.current.known]).toEqual(stored);
  result.current.remember('newest', 'New chat', 'Привет');
  await expect.poll(() => [...result.current.known.keys()].at(-1)).toBe('newest');
  // 'newest' pushed out 'chat-0', the oldest, in memory and in storage alike.
  expect(Object.keys(JSON.parse(localStorage.getItem(KEY)!))).toEqual([...result.current.known.keys()]);
  expect(result.current.known.size).toBe(1000);
  localStorage.clear();
});
