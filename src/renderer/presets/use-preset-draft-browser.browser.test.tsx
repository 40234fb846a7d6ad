/*
 * Takes the hook through the life of a draft, with the making of its chat held back by a promise
 * that the tests settle themselves. openDraft renders the hook on the draft, chatMade lets the
 * chat come into being, and show rerenders with another active chat. The order of those two calls
 * decides whether the person was still there when the chat was made.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import type { SessionRef } from '../../shared/engine-session.ts';
import { success } from '../../shared/result.ts';
import { main } from '../testing/fake-bridge.ts';
import { usePresetDraftBrowser } from './use-preset-draft-browser.ts';

const DRAFT = { id: '', draft: true, viewKey: 'draft-1', presetId: 'meetings' };
/**
 * Shares the draft's viewKey and has the id of the chat that was made, so the hook sees the same
 * chat still open and deletes nothing.
 */
const MADE = { ...DRAFT, id: 'session-1', draft: false };
const OTHER = { id: 'session-2' };
const SITES = ['https://example.org'];

const showBrowser = vi.fn();
const onKept = vi.fn();

async function openDraft({ written = false, sites = SITES } = {}) {
  // The promise runs its executor at once, so this placeholder is replaced before anyone can call
  // it.
  let chatMade = () => {};
  const session = new Promise<SessionRef>((resolve) => {
    chatMade = () => resolve({ sessionID: 'session-1', directory: '/chats/1' });
  });
  const makeChat = vi.fn(() => session);
  const inputs = (active: typeof DRAFT | typeof OTHER) => ({
    ...{ active, sites, ready: true, threadSource: { current: makeChat }, showBrowser, onKept, onDiscarded() {} },
    holdsWork: () => written,
  });
  const { rerender } = await renderHook((props) => usePresetDraftBrowser(props ?? inputs(DRAFT)), {
    initialProps: inputs(DRAFT),
  });
  return {
    makeChat,
    chatMade,
    show: (active: typeof DRAFT | typeof OTHER) => rerender(inputs(active)),
  };
}

beforeEach(() => {
  showBrowser.mockClear();
  onKept.mockClear();
  main.reset({
    answers: { browserOpenPresetSites: () => success(EMPTY_BROWSER_THREAD) },
  });
});

const deleted = () => main.received('chatDeleteSession').map(({ sessionID }) => sessionID);

test('the sites of a preset open beside its new chat, which goes when it is left as it was', async () => {
  const draft = await openDraft();
  draft.chatMade();
  // The hook notes the chat as untouched before it opens the sites, so after this call a switch to
  // another chat can be judged.
  await vi.waitFor(() => expect(showBrowser).toHaveBeenCalled());
  await draft.show(MADE);
  expect(main.received('browserOpenPresetSites')).toHaveLength(1);
  expect(deleted()).toEqual([]);
  await draft.show(OTHER);
  await vi.waitFor(() => expect(deleted()).toEqual(['session-1']));
});

test('a chat that was made after the person had gone goes at once', async () => {
  const draft = await openDraft();
  await draft.show(OTHER);
  // OTHER has no viewKey, so the draft's view counts as gone: the new chat is discarded, and its
  // sites aren't opened.
  draft.chatMade();
  await vi.waitFor(() => expect(deleted()).toEqual(['session-1']));
  expect(main.received('browserOpenPresetSites')).toEqual([]);
});

test('a chat in which the person has done something stays with its preset', async () => {
  const draft = await openDraft({ written: true });
  draft.chatMade();
  await vi.waitFor(() => expect(showBrowser).toHaveBeenCalled());
  await draft.show(MADE);
  await draft.show(OTHER);
  // The hook lets a timer pass before it asks holdsWork, hence the wait.
  await vi.waitFor(() => expect(onKept).toHaveBeenCalledWith('session-1', 'meetings'));
  expect(deleted()).toEqual([]);
});

test('a preset without sites makes no chat early', async () => {
  const { makeChat } = await openDraft({ sites: [] });
  expect(makeChat).not.toHaveBeenCalled();
});
