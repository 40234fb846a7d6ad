/*
 * Checks how an answer's cards behave while it is written and when the chat is opened again:
 * plans, Word edits, sources, subtasks and grouped steps. Most scenes start from a generator that
 * the test feeds by hand, so each intermediate state can be looked at before the next is sent.
 * Finished answers are opened directly instead, which shows what differs once nothing is running.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { answered, asked, openThread } from '../../testing/open-thread.tsx';
import { call, read, text } from '../../testing/test-parts.ts';
import type { RunResult } from '../../thread-runtime/thread.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { SubtaskLoader } from '../step-cards/use-subtask-run.ts';
import { type SubtaskRun, subtaskRun } from '../view/subtask-run.ts';

const button = (name: string | RegExp) => page.getByRole('button', { name });

/** A thread in which an answer is being written. */
async function openWriting(content: RunResult['content'], options: Parameters<typeof openThread>[1] = {}) {
  // Does nothing until the generator waits for the first time; from then on it holds the resolver
  // of the current wait.
  let write = (_result: RunResult) => {};
  async function* run() {
    yield { content, status: { type: 'running' } } as const;
    for (;;) {
      // Each round makes a new promise. A second write before the generator comes round again
      // would hit a promise already resolved and be lost, so look for the effect of one write
      // before sending the next.
      const result = await new Promise<RunResult>((resolve) => {
        write = resolve;
      });
      yield result;
      if (result.status?.type === 'complete') return;
    }
  }
  const { thread, unmount } = await openThread([], { run, ...options });
  thread.append({ text: 'Сделай' });
  return {
    unmount,
    // The arrow reads the outer variable when it is called, so it reaches the current resolver and
    // not the one from the time of opening. The content replaces what was there, so pass the
    // earlier parts again.
    write: (next: RunResult['content']) => write({ content: next, status: { type: 'running' } }),
    end: (next: RunResult['content']) => write({ content: next, status: { type: 'complete', reason: 'stop' } }),
  };
}

const STEPS = ['Узнать', 'Написать', 'Проверить'];
/**
 * The number done is also the index of the step in progress: 1 gives completed, in_progress,
 * pending. With 3 no index matches, so all three are completed.
 */
const planWith = (done: number) => {
  const status = (step: number) => (step < done ? 'completed' : step === done ? 'in_progress' : 'pending');
  const todos = STEPS.map((content, step) => ({ content, status: status(step) }));
  return call('todowrite', { todos }, { result: JSON.stringify(todos) });
};
/**
 * Counts at the moment of the call, while the locator below looks the button up anew at each use.
 */
const planCards = () => document.querySelectorAll('[data-plan-card]').length;
const planChanges = button('Составил план');

test('a plan is one checklist that is worked off where it stands, and one line when the chat is opened again', async () => {
  const [first, second, last] = [planWith(0), planWith(1), planWith(3)];
  const { unmount, write, end } = await openWriting([first, text('Раз')]);
  const bar = page.getByRole('progressbar', { name: 'План' });
  await expect.element(bar).toHaveAttribute('aria-valuenow', '0');
  const line = page.getByText('Проверить');
  // Measured before the plan changes, so that the comparison at the end proves the checklist has
  // neither moved nor been drawn again further down.
  const top = line.element().getBoundingClientRect().top;
  const content = [first, text('Раз'), second, text('Два')];
  write(content);
  await expect.element(bar).toHaveAttribute('aria-valuenow', '1');
  expect(document.querySelector('[data-plan-step=current]')).toHaveTextContent('Написать');
  expect(planChanges.query()).toBeNull();

  // The finished plan stays expanded for whoever watched it being worked off; the same content
  // opened afresh below starts collapsed.
  end([...content, last]);
  await expect.element(button('План 3 из 3 выполнено')).toHaveAttribute('aria-expanded', 'true');
  expect(line.element().getBoundingClientRect().top).toBe(top);
  expect(planCards()).toBe(1);

  // The first thread has to go, or the queries would find its cards as well.
  await unmount();
  await openThread([answered([...content, last])]);
  await expect.element(button('План 3 из 3 выполнено')).toHaveAttribute('aria-expanded', 'false');
});

test('an earlier answer keeps its plan as one line, which opens on the steps and not on the data', async () => {
  await openThread([
    answered([planWith(0), text('Раз'), planWith(1), text('Два')]),
    asked('Ещё'),
    answered([planWith(2)]),
  ]);
  // The first answer holds two plan calls and yet one line; the one card counted belongs to the
  // later answer. The opened line shows the state of the second call, planWith(1): one step done,
  // the next under way, the last open.
  await expect.element(planChanges).toBeVisible();
  expect(planCards()).toBe(1);
  await userEvent.click(planChanges);
  await expect
    .element(page.getByRole('group', { name: 'Вывод шага' }))
    .toHaveTextContent('✓ Узнать → Написать ○ Проверить');
});

test('an answer tells what it changed in Word, and the pages it rests on, five at first', async () => {
  // The edits of one document are added up: d1 has 3 + 2 = 5 corrections in two calls, hence
  // undoing twice, while d2 has one. The status call names d1 alone, so d2 goes by the general
  // title.
  const edit = (documentId: string, applied: number) =>
    call('hub_document_edit', { documentId }, { result: JSON.stringify({ status: 'applied', documentId, applied }) });
  const documents = [{ documentId: 'd1', title: 'Договор' }];
  // Seven pages against five shown at first leave two for the button.
  const results = Array.from({ length: 7 }, (_, index) => ({
    url: `https://www.example.org/${index}`,
    title: `Страница ${index}`,
  }));
  await openThread([
    answered([
      call('hub_document_status', {}, { result: JSON.stringify({ documents }) }),
      ...[edit('d1', 3), edit('d1', 2), edit('d2', 1)],
      call('websearch', { query: 'договор' }, { result: JSON.stringify({ results }) }),
      text('Готово.'),
    ]),
  ]);
  const undo = 'для отмены в документе используйте Ctrl+Z';
  await expect.element(page.getByText(`5 исправлений · ${undo} 2 раза`)).toBeVisible();
  await expect.element(page.getByText('«Договор»', { exact: true })).toBeVisible();
  await expect.element(page.getByText('Документ Word')).toBeVisible();
  await expect.element(page.getByText(`1 исправление · ${undo}`, { exact: true })).toBeVisible();

  const links = page.getByRole('list', { name: 'Источники' }).getByRole('link');
  expect(links.elements()).toHaveLength(5);
  await userEvent.click(button('Показать ещё 2'));
  expect(links.elements()).toHaveLength(7);
  // Index 5 is the first link that the press revealed, so someone on the keyboard goes on from
  // there.
  await expect.element(links.nth(5)).toHaveFocus();
});

/** What a helper's session holds after so many steps. */
function runOf(steps: number, running: boolean): SubtaskRun {
  // Steps get their index as call id, so a longer run begins with the same steps as a shorter one
  // and adds to them.
  const parts = Array.from({ length: steps }, (_, index) => ({
    type: 'tool',
    tool: 'read',
    callID: `${index}`,
    state: { status: 'completed', input: { filePath: `${index}.md` }, output: '' },
  }));
  // A finished message is told by its completion time; a running one has none.
  const time = running ? {} : { completed: 5 };
  return subtaskRun([{ info: { id: '1', role: 'assistant', time }, parts }], running);
}

test('an open subtask follows its newest steps whatever comes late or fails, and is not read again once it is over', async () => {
  // Resolvers are kept in the order of the calls, so the test can answer the readings late, out of
  // order or with null.
  const answers: ((run: SubtaskRun | null) => void)[] = [];
  const loadSubtask = vi.fn<SubtaskLoader>(() => new Promise((resolve) => answers.push(resolve)));
  const artifact = { metadata: { sessionId: 'helper' } };
  const task: ToolCallPart = call('task', { description: 'Прочитать' }, { artifact });
  // Intervals alone are faked. Polling and animation frames keep real time, or the waits below
  // would hang.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { unmount, end } = await openWriting([task], { loadSubtask });
  await userEvent.click(button('Выполняю подзадачу «Прочитать»'));
  await expect.element(page.getByText('Загружаю шаги подзадачи…')).toBeVisible();
  // Four readings: one on opening and three more in 6000 ms, one every 2000 ms.
  vi.advanceTimersByTime(6000);
  expect(answers).toHaveLength(4);
  const steps = page.getByRole('listitem');
  // The third reading is answered before the first. The late answer with one step and the failed
  // fourth must both leave the three steps standing.
  answers[2]?.(runOf(3, true));
  await expect.poll(() => steps.elements().length).toBe(3);
  answers[0]?.(runOf(1, true));
  answers[3]?.(null);
  // Gives a wrong redraw a frame to appear; without it the check could pass too early.
  await new Promise(requestAnimationFrame);
  expect(steps.elements()).toHaveLength(3);
  vi.advanceTimersByTime(2000);
  answers[4]?.(runOf(4, true));
  await expect.element(button('Выполняю подзадачу «Прочитать» · 4 шага')).toBeVisible();

  // The same call, now with a result, is what turns the subtask from running to done. The loader
  // is then asked once more, with false for running.
  const done = { ...task, result: 'Прочитал' };
  end([done, text('Готово.')]);
  await expect.poll(() => loadSubtask.mock.lastCall).toEqual(['helper', false]);
  // A failed last reading keeps the four steps and is tried again after 2000 ms; the answer to
  // that one brings the fifth.
  answers.at(-1)?.(null);
  await expect.element(button('Выполнил подзадачу «Прочитать» · 4 шага')).toBeVisible();
  await expect.poll(() => steps.elements().length).toBe(4);
  vi.advanceTimersByTime(2000);
  answers.at(-1)?.(runOf(5, false));
  await expect.poll(() => steps.elements().length).toBe(5);

  await unmount();
  // Forgets the calls so far, so the final check speaks of the reopened chat alone. Its five steps
  // have outlived the unmounted view and need no new reading.
  loadSubtask.mockClear();
  await openThread([answered([done])], { loadSubtask });
  await userEvent.click(button('Выполнил подзадачу «Прочитать» · 5 шагов'));
  expect(steps.elements()).toHaveLength(5);
  expect(loadSubtask).not.toHaveBeenCalled();
  vi.useRealTimers();
});

test('a step whose card says all of it opens with one press, and stays open when another joins it', async () => {
  const list = call('todoread', {}, { result: 'Список' });
  const { write } = await openWriting([list]);
  await userEvent.click(button('Сверился с планом'));
  const output = page.getByRole('group', { name: 'Вывод шага' });
  await expect.element(output).toHaveTextContent('Список');
  // The lone step becomes a group of two with another title, and the output opened before must
  // survive that change.
  write([list, read('a.txt')]);
  await expect.element(button('Прочитал 1 файл, сверился с планом')).toBeVisible();
  await expect.element(output).toBeVisible();
});
