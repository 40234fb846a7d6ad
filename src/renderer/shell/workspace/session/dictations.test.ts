/*
 * Checks that recordings left in a chat that is gone join those already waiting in a new one, and
 * are then handed to the main process again. load() has to come before the move, because
 * moveToNewChat does nothing for a chat without a dictation.
 */
import { expect, test, vi } from 'vitest';
import { success } from '../../../../shared/result.ts';
import { main } from '../../../testing/fake-bridge.ts';
import { type ActiveChat, draftSession } from '../active-chat.ts';
import { createDictations } from './dictations.ts';

test('what was said in a chat that has gone is kept whole for a new one, beside what waits there', async () => {
  const recording = (id: string, place: string) => ({
    ...{ id, place, mime: 'audio/webm', durationMs: 5000, start: 0, sound: btoa(`said in ${id}`) },
  });
  main.reset({
    answers: { chatKeptRecordings: () => success([recording('old', 'gone'), recording('new', '')]) },
  });
  const dictations = createDictations({ bringBack: () => {}, goTo: async () => {} });
  await dictations.load();
  const gone: ActiveChat = { ...draftSession(), id: 'gone', draft: false };
  dictations.moveToNewChat(gone);
  const here = dictations.of(() => draftSession());
  expect(here.state.unwritten.map(({ id }) => id)).toEqual(['old', 'new']);
  expect(dictations.of(() => gone).state.unwritten).toEqual([]);

  // The main process has forgotten what belonged to the chat.
  here.keepAnew();
  // The recording was last noted under 'gone', so with its place changed the piece starts at byte
  // 0 again and carries the whole sound.
  await vi.waitFor(() =>
    expect(main.received('chatKeepRecording')).toContainEqual({ ...recording('old', ''), durationMs: 5000 }),
  );
});
