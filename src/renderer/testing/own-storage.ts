import { onTestFinished, vi } from 'vitest';

/** Tests of other files run beside this one on the same address, and share what the page stores: this one goes without. */
export function useOwnStorage(): void {
  const stored = new Map<string, string>();
  const spies = [
    vi.spyOn(Storage.prototype, 'getItem').mockImplementation((key) => stored.get(key) ?? null),
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation((key, text) => void stored.set(key, text)),
    vi.spyOn(Storage.prototype, 'removeItem').mockImplementation((key) => void stored.delete(key)),
  ];
  onTestFinished(() => {
    for (const spy of spies) spy.mockRestore();
  });
}
