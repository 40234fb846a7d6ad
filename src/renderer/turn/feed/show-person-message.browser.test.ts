/*
 * Opens a thread of sixty turns, with a note and a refused exchange put in among them, and follows
 * one jump in a real browser. The target has to be found by its id, come to the middle, lose its
 * mark and then let the person scroll away. The steps share one page and depend on their order.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { NOTE_KIND_MARK } from '../../../shared/message-marks.ts';
import { answered, asked, openThread } from '../../testing/open-thread.tsx';
import { text } from '../../testing/test-parts.ts';
import { historyToThreadMessages } from '../messages/history-to-messages.ts';
import { showPersonMessage } from './show-person-message.ts';

const entry = (id: string, role: string, part: object = {}) => ({
  info: { id, role, time: { created: 1, completed: 2 } },
  parts: [{ type: 'text', text: id, ...part }],
});

test('a message of the person is found among notes, answers and what never reached the engine', async () => {
  const turns = Array.from({ length: 60 }, (_, index) => [entry(`q${index}`, 'user'), entry(`a${index}`, 'assistant')]);
  // Has the same role as a question, so counting the person's messages instead of matching ids
  // would miss from here on.
  const note = entry('note', 'user', { metadata: { [NOTE_KIND_MARK]: 'task' } });
  const history = [...turns.slice(0, 5).flat(), note, entry('done', 'assistant'), ...turns.slice(5).flat()];
  const refused = [asked('Не дошло', { undelivered: true } as object), answered([text('Нет связи')])];
  const messages = historyToThreadMessages(history);
  await openThread([...messages.slice(0, 4), ...refused, ...messages.slice(4)]);

  // Is still under way when the next call comes: q30 has to win over it.
  showPersonMessage('q59');
  expect(showPersonMessage('q30')).toBe(true);
  // Kept as an element, because the class that finds it is soon taken off.
  const row = document.querySelector('.message-flash')!;
  await expect.poll(() => row.textContent).toMatch(/^q30/);
  const log = page.getByRole('log').element();
  const feed = log.getBoundingClientRect();
  const fromMiddle = () => {
    const { top, bottom } = row.getBoundingClientRect();
    return Math.abs((top + bottom) / 2 - (feed.top + feed.bottom) / 2);
  };
  await expect.poll(fromMiddle).toBeLessThan(100);
  await expect.poll(() => row.classList).not.toContain('message-flash');
  const frames = async (count: number) => {
    for (let frame = 0; frame < count; frame += 1) await new Promise(requestAnimationFrame);
  };
  // As long as the feed is still being held, it is pulled back from 0, so this is tried until the
  // scroll stays.
  const leave = async () => {
    await frames(15);
    log.scrollTop = 0;
    await frames(3);
    return log.scrollTop;
  };
  await expect.poll(leave).toBe(0);
  // The ids end at q59.
  expect(showPersonMessage('q60')).toBe(false);
});
