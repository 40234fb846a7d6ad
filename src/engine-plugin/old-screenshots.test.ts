/*
 * Checks which screenshots lose their picture, by building chats of one tool part per message and
 * counting the attachments left in each. The counts show the step of three, and the last test
 * compares the trimmed messages with the stored ones.
 */
import { expect, it } from 'vitest';
import type { EngineMessage, EnginePart } from './engine-interface.ts';
import { dropOldScreenshots } from './old-screenshots.ts';

const picture = { type: 'file', mime: 'image/jpeg', url: 'data:image/jpeg;base64,AA==' };
const screenshot = (status = 'completed', attachments = [picture]): EnginePart => ({
  type: 'tool',
  tool: 'screenshot',
  state: { status, output: 'A picture', attachments },
});
const chatWith = (parts: EnginePart[]): EngineMessage[] =>
  parts.map((part) => ({ info: { sessionID: 'chat' }, parts: [{ type: 'text', text: 'Смотрю' }, part] }));
/**
 * The tool part is at index 1, because chatWith puts a text before it.
 */
const pictures = (messages: EngineMessage[]) => messages.map(({ parts }) => parts[1]!.state!.attachments?.length ?? 0);

// For 7 screenshots, floor((7 - 3) / 3) * 3 = 3 pictures go and 4 stay; at 9, six go.
it.each([
  [3, 3],
  [5, 5],
  [6, 3],
  [7, 4],
  [9, 3],
])('of %i screenshots the newest %i keep their picture', (total, kept) => {
  const messages = chatWith(Array.from({ length: total }, () => screenshot()));
  dropOldScreenshots(messages);
  expect(pictures(messages)).toEqual([...Array(total - kept).fill(0), ...Array(kept).fill(1)]);
});

it('says that the picture is gone, leaves the chat itself alone, and counts only screenshots with a picture', () => {
  const failed = screenshot('error');
  const stored = chatWith([failed, screenshot('completed', []), ...Array.from({ length: 6 }, () => screenshot())]);
  // A shallow copy: both arrays hold the same message objects, so a change made inside a message
  // would show in stored.
  const messages = [...stored];
  dropOldScreenshots(messages);
  expect(pictures(messages)).toEqual([1, 0, 0, 0, 0, 1, 1, 1]);
  expect(messages[2]!.parts[1]!.state!.output).toMatch(
    /^A picture\n\[The image of this screenshot is no longer attached/,
  );
  expect(messages[0]).toBe(stored[0]);
  expect(pictures(stored)).toEqual([1, 0, 1, 1, 1, 1, 1, 1]);
});
