/*
 * Renders the status line in a browser under a faked clock and reads the outcome from data
 * attributes and roles. The helper line builds the view with turnView from message parts, so
 * wording, silence, timer and announcements are tested together. Each test gets a new runtime and
 * start time from beforeEach, and pass moves the clock and then waits until the page is drawn, so
 * it has to come before a check that depends on time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { preparationStep } from '../../composer/attachments/message-preparation.ts';
import { emulateMedia } from '../../testing/emulate-media.ts';
import { RUNNING, read, text } from '../../testing/test-parts.ts';
import type { RunRequest } from '../../thread-runtime/thread.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import { createThreadRuntime, type ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { MessageProvider, ThreadRuntimeProvider } from '../../thread-runtime/use-thread.ts';
import { type TurnViewInput, turnView } from '../view/turn-view.ts';
import { thinkingElapsed, useThinkingWake } from './thinking-verb.ts';
import { ReportProblemContext, TurnStatusLine } from './turn-status-line.tsx';
import '../../theme.css';

/**
 * Only the parts are required; whatever else a test gives replaces the defaults of a running turn.
 */
interface Answer extends Partial<TurnViewInput> {
  readonly parts: TurnViewInput['parts'];
}

/**
 * The text ends up in the label, the detail only in the report.
 */
const failure = { text: 'Модель перегружена.', detail: 'APIError 429' };
const failed = { status: { type: 'incomplete', reason: 'error', error: failure } } as const;

/**
 * Receives each request, so that a test can look at its reason and its abort signal.
 */
const ran = vi.fn<(request: RunRequest) => void>();
const reported = vi.fn<(context: string) => void>();
const question: MessageRecord = { id: 'question', role: 'user', content: [text('Привет')] };
const answer: MessageRecord = { id: 'answer', role: 'assistant', content: [] };

let startedAt = 0;

function line({ parts, ...input }: Answer) {
  // Spread before the input, so that even an explicit status of undefined replaces it.
  const running = { status: { type: 'running' }, durationMs: null } as const;
  return (
    <ThreadRuntimeProvider value={runtime}>
      <ReportProblemContext value={reported}>
        <MessageProvider value={{ ...answer, id: 'answer', createdAt: startedAt, content: parts }}>
          <TurnStatusLine view={turnView({ ...running, parts, ...input })} startedAt={startedAt} trouble={null} />
        </MessageProvider>
      </ReportProblemContext>
    </ThreadRuntimeProvider>
  );
}

let runtime: ThreadRuntime;

const shown = (mark: string) => document.querySelector(`[data-${mark}]`);
const label = () => shown('status-label')?.textContent;
/**
 * requestAnimationFrame isn't faked, so this waits for a real frame while the clock stands still.
 */
const frame = () => new Promise(requestAnimationFrame);

/** Time passes, and the page is drawn. */
async function pass(milliseconds: number): Promise<void> {
  vi.advanceTimersByTime(milliseconds);
  // The first callback runs before its frame is painted; the second comes after that.
  await frame();
  await frame();
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  // Read from the faked clock, so the elapsed time starts at 0. The component also remembers its
  // last signal under this value.
  startedAt = Date.now();
  ran.mockClear();
  runtime = createThreadRuntime({
    adapter: {
      async *run(request) {
        ran(request);
        yield { content: [], status: { type: 'running' } };
      },
    },
    initialMessages: [question, answer],
  });
});

afterEach(() => {
  vi.useRealTimers();
});

test('labels that change quickly are held for 2 seconds; a wait for the person shows at once', async () => {
  const { rerender } = await render(line({ parts: [read('a', RUNNING)] }));
  for (const file of ['b', 'c', 'd']) {
    await pass(300);
    await rerender(line({ parts: [read(file, RUNNING)] }));
    expect(label()).toBe('Читаю «a»');
  }
  // 900 ms have passed in the loop, and these 1,100 complete the 2 seconds. «b» and «c» are
  // skipped, since only the newest label is waiting.
  await pass(1100);
  expect(label()).toBe('Читаю «d»');
  expect(shown('status-leaving')?.textContent).toBe('Читаю «a»');
  await pass(150);
  expect(shown('status-leaving')).toBeNull();

  await rerender(line({ parts: [read('d', RUNNING)], awaitingDecision: true }));
  expect(label()).toBe('Жду вашего решения');
  // No time passes before this check either: the way back from a decision isn't held.
  await rerender(line({ parts: [read('d', RUNNING)] }));
  expect(label()).toBe('Читаю «d»');
});

test('the time shows from the fifth second on, and moves nothing', async () => {
  await render(line({ parts: [text('Пи')] }));
  // Kept in a set: adding the later width leaves its size at 1 only if nothing moved.
  const widths = new Set([shown('status-label')?.parentElement?.parentElement?.clientWidth]);
  await pass(4000);
  expect(shown('status-timer')?.textContent).toBe('');
  await pass(1000);
  expect(shown('status-timer')?.textContent).toBe('5 с');
  // 65 seconds in all, enough for the text to grow from «5 с» to its longer form.
  await pass(60_000);
  expect(shown('status-timer')?.textContent).toBe('1 мин 5 с');
  expect(widths.add(shown('status-label')?.parentElement?.parentElement?.clientWidth).size).toBe(1);
});

test('silence is told after 12 and 120 seconds, also by a line that is drawn anew', async () => {
  const kind = () => shown('turn-status')?.getAttribute('data-turn-status');
  const { rerender, unmount } = await render(line({ parts: [text('Пи')] }));
  await pass(11_000);
  expect(kind()).toBe('working');
  await pass(1000);
  expect(kind()).toBe('silent');
  // The text grows from two characters to four, which changes the signal and starts the silence
  // over.
  await rerender(line({ parts: [text('Пишу')] }));
  expect(kind()).toBe('working');

  await pass(60_000);
  await unmount();
  await render(line({ parts: [text('Пишу')] }));
  // 60 seconds before the unmount and 59 after it make 119, one short of the worried line. A count
  // kept in the component would have begun again at 0.
  await pass(59_000);
  expect(kind()).toBe('silent');
  await pass(1000);
  expect(kind()).toBe('worried');
  expect(shown('mark-state')?.getAttribute('data-mark-state')).toBe('dim');
});

test('a label is read out at most every 3 seconds, and at the end only what went wrong', async () => {
  const region = page.getByRole('status');
  const { rerender, unmount } = await render(line({ parts: [read('a', RUNNING)] }));
  // Nothing has been announced yet, so the first text is due after 0 ms, but still through a timer
  // that has to fire.
  await pass(0);
  await expect.element(region).toHaveTextContent('Читаю «a»');
  await rerender(line({ parts: [read('b', RUNNING)] }));
  // The visible label changes after 2 seconds, while the announcement waits for its own 3.
  await pass(2900);
  await expect.element(region).toHaveTextContent('Читаю «a»');
  await pass(100);
  await expect.element(region).toHaveTextContent('Читаю «b»');

  await rerender(line({ parts: [text('Готово')], status: undefined }));
  await expect.element(region).not.toBeInTheDocument();
  // The same mounted line has seen the turn run, so the failure is read out.
  await rerender(line({ parts: [text('Готово')], ...failed }));
  await pass(3000);
  await expect.element(region).toHaveTextContent('Не удалось закончить · Модель перегружена.');

  await unmount();
  // A newly mounted line has never seen this turn run: it shows the failure but doesn't announce
  // it.
  await render(line({ parts: [text('Готово')], ...failed }));
  await expect.element(page.getByText('Модель перегружена.')).toBeVisible();
  await expect.element(region).not.toBeInTheDocument();
});

test('a failed answer can be asked for again, and reported with its detail', async () => {
  await render(line({ parts: [text('Готово')], ...failed }));
  await userEvent.click(page.getByRole('button', { name: 'Сообщить о проблеме' }));
  // Label and detail are joined by a blank line.
  expect(reported).toHaveBeenCalledWith('Не удалось закончить · Модель перегружена.\n\nAPIError 429');
  await userEvent.click(page.getByRole('button', { name: 'Повторить' }));
  expect(ran).toHaveBeenCalledWith(expect.objectContaining({ reason: 'reload' }));
});

test('a turn that waits for files can be cancelled', async () => {
  // Starts a run, whose request carries the signal that the button must abort.
  runtime.thread.append({ text: 'Вот файл' });
  await render(line({ parts: [preparationStep(['a.docx'], 3000, false)] }));
  await userEvent.click(page.getByRole('button', { name: 'Отменить' }));
  expect(ran.mock.calls[0]?.[0].signal.aborted).toBe(true);
});

/**
 * Nothing but the hook redraws this component, so a new number proves that the wake came.
 */
function Thinking() {
  useThinkingWake(startedAt, true);
  return <p>{thinkingElapsed(startedAt, Date.now())}</p>;
}

test('the word for thinking changes on time, though nothing comes from the model', async () => {
  const { container } = await render(<Thinking />);
  const told = async (milliseconds: number) => {
    await pass(milliseconds);
    return container.textContent;
  };
  // The second pair shows that a wake sets the next timer; a single timeout would stop at 8000.
  expect([await told(7999), await told(1), await told(7999), await told(1)]).toEqual(['0', '8000', '8000', '16000']);
});

test('the mark pulses while work goes on, and never where movement is not wanted', async () => {
  const drawn = () => shown('mark-frame')?.getAttribute('data-mark-frame');
  await render(line({ parts: [text('Пи')] }));
  const first = drawn();
  await expect.poll(drawn).not.toBe(first);

  await emulateMedia({ 'prefers-reduced-motion': 'reduce' });
  await expect.poll(drawn).toBe('0');
  // Longer than a pulsing mark ever looks the same.
  for (let index = 0; index < 30; index++) {
    await frame();
    // One reading of 0 proves little, since a pulsing mark passes through frame 0 as well.
    expect(drawn()).toBe('0');
  }
});
