/*
 * Mounts the real composer in a browser and works it as a person would, with keys, presses and
 * changes of props. Its runtime gives an answer that lasts until it is aborted, so a test decides
 * itself how long a message is being answered. What was sent is read from the thread, and what was
 * written from the field. The last tests compare pictures and positions, because the composer
 * draws marks over a field that has its own letters, and the two layers have to agree.
 */
import '../theme.css';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Dialog, DialogContent, DialogTitle } from '../kit/dialog.tsx';
import { replaceFieldText } from '../kit/edit-field.ts';
import { Toaster } from '../kit/toaster.tsx';
import { createThreadRuntime } from '../thread-runtime/thread-runtime.ts';
import { ThreadRuntimeProvider } from '../thread-runtime/use-thread.ts';
import { MessageComposer } from './message-composer.tsx';
import { TemporaryToggle } from './temporary-signs.tsx';

/**
 * The hyphens in the last name let a row break inside a mention, which the tests of the drawn
 * letters make use of.
 */
const SKILLS = [
  { name: 'report', description: 'Пишет отчёт' },
  { name: 'mail', description: null },
  { name: 'sales-in-may', description: null },
];

/**
 * A locator looks its element up anew at each use, so these hold for whichever composer a test has
 * mounted.
 */
const field = page.getByRole('textbox', { name: 'Сообщение' });
const send = page.getByRole('button', { name: 'Отправить' });
const stop = page.getByRole('button', { name: 'Остановить' });
const area = () => field.element() as HTMLTextAreaElement;
const box = () => document.querySelector('[data-composer]')!;

/** An answer goes on until it is stopped. */
async function openComposer(props: Partial<Parameters<typeof MessageComposer>[0]> = {}, beside?: ReactNode, text = '') {
  const runtime = createThreadRuntime({
    adapter: {
      async *run({ signal }) {
        // Resolves on abort and on nothing else: without a press on the stop button the thread
        // stays running, and further messages are held back.
        await new Promise((resolve) => signal.addEventListener('abort', resolve));
        yield { content: [], status: { type: 'incomplete', reason: 'cancelled' } };
      },
    },
  });
  const { thread, composer } = runtime;
  // Set before the field exists, so this text was never typed and is no step that the field could
  // undo.
  composer.setText(text);
  // Each change is laid over the props that the composer was opened with, not over the change
  // before it: after a placeholder was changed, `{ disabled: false }` alone brings the first
  // placeholder back. The runtime stays the same, and with it the text and the messages.
  const view = (change: typeof props) => (
    <ThreadRuntimeProvider value={runtime}>
      {beside}
      <div style={{ width: 600 }}>
        <MessageComposer skills={SKILLS} disabled={false} placeholder="" {...props} {...change} />
      </div>
      <Toaster />
    </ThreadRuntimeProvider>
  );
  const { rerender, unmount } = await render(view({}));
  const asked = () => thread.state.messages.filter(({ role }) => role === 'user').map(({ content }) => content[0]);
  return { composer, asked, unmount, change: (change: typeof props) => rerender(view(change)) };
}

test('Enter sends and Shift with Enter goes on with a list, which can be taken back', async () => {
  const { asked } = await openComposer();
  await expect.element(field).toHaveFocus();
  // Neither an empty field nor a single space may be sent. The space stays in the field, which is
  // why the list below is indented by one.
  await userEvent.keyboard('{Enter} {Enter}');
  await expect.element(send).toBeDisabled();
  await userEvent.keyboard('- а{Shift>}{Enter}{/Shift}');
  await expect.element(field).toHaveValue(' - а\n - ');
  await userEvent.keyboard('{ControlOrMeta>}z{/ControlOrMeta}');
  await expect.element(field).toHaveValue(' - а');
  // The last two presses differ: the first begins a third item, ` - `, and the second finds it
  // empty and takes it away. The caret is left on a bare line, where `в` lands.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}б{Shift>}{Enter}{Enter}{/Shift}в');
  await expect.element(field).toHaveValue(' - а\n - б\nв');

  // This one chooses among the letters of an input method.
  area().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }));
  expect(asked()).toEqual([]);
  await userEvent.keyboard('{Enter}');
  expect(asked()).toEqual([{ type: 'text', text: ' - а\n - б\nв' }]);
  await expect.element(field).toHaveValue('');
});

test('a mention of a skill is erased as a whole, and a press on it puts the caret behind it', async () => {
  await openComposer();
  await userEvent.keyboard('Через /mail и /report потом');
  // The press lands inside the mention and the caret goes behind its last letter. The arrow then
  // steps over the space, and one Backspace takes `/mail` and that space together. Were the caret
  // left inside, only a letter would go.
  await userEvent.click(page.getByText('/mail', { exact: true }));
  await userEvent.keyboard('{ArrowRight}{Backspace}');
  await expect.element(field).toHaveValue('Через и /report потом');
  await userEvent.keyboard('{ControlOrMeta>}z{/ControlOrMeta}');
  await expect.element(field).toHaveValue('Через /mail и /report потом');
});

test('one can write on after sending and stopping, and as soon as there is somebody to answer', async () => {
  const { asked, change } = await openComposer({ disabled: true });
  // Measured before anything is held back, to show later that the line with the reason takes up no
  // height of its own.
  const { height } = box().getBoundingClientRect();
  await change({ disabled: false });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('а');
  await userEvent.click(send);
  expect(asked()).toHaveLength(1);
  await expect.element(field).toHaveFocus();
  // The first message is still being answered, so this one stays in the field until the Enter
  // after the stop sends it.
  await userEvent.keyboard('б{Enter}');
  expect(asked()).toHaveLength(1);
  const reason = page.getByText('Отправить можно после ответа');
  await expect.element(reason).toBeVisible();
  expect(box().getBoundingClientRect().height).toBe(height);
  await userEvent.click(stop);
  await expect.element(reason).not.toBeInTheDocument();
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(asked()).toHaveLength(2);
});

test('while the assistant starts anew one can write on, and what is sent leaves once it can', async () => {
  const onLeftWaiting = vi.fn();
  const { asked, change, unmount } = await openComposer({ onLeftWaiting });
  await userEvent.keyboard('а');
  await change({ disabled: true, placeholder: 'Запускаю ассистента…' });
  await userEvent.keyboard('б{Enter}');
  await expect.element(page.getByText('Запускаю ассистента…')).toBeVisible();
  await expect.element(send).toBeDisabled();
  // Writing on calls off the Enter before it: once the assistant is back, nothing leaves by
  // itself.
  await userEvent.keyboard('в');
  await change({ disabled: false });
  expect(asked()).toEqual([]);

  await change({ disabled: true });
  await userEvent.keyboard('{Enter}');
  expect(asked()).toEqual([]);
  await change({ disabled: false });
  // This time nothing was written after Enter, so the message goes without another press. It may
  // leave a moment after the new props are in, hence the poll.
  await expect.poll(asked).toEqual([{ type: 'text', text: 'абв' }]);

  // With the answer stopped, only the assistant's absence keeps the next message back.
  await userEvent.click(stop);
  await change({ disabled: true });
  await userEvent.keyboard('г{Enter}');
  expect(onLeftWaiting).not.toHaveBeenCalled();
  // Leaving is told only when the composer goes away with a message still waiting, and then once.
  await unmount();
  expect(onLeftWaiting).toHaveBeenCalledOnce();
});

test('a press beside the field, or on the button that has nothing to send, leaves one writing', async () => {
  await openComposer();
  await expect.element(field).toHaveFocus();
  // Four pixels from the top is the padding of the box, above the field.
  await userEvent.click(page.elementLocator(box()), { position: { x: 250, y: 4 } });
  // The button is disabled, and without force the click would wait for it to become enabled.
  await userEvent.click(send, { force: true });
  await userEvent.keyboard('а');
  await expect.element(field).toHaveValue('а');
});

test('whoever went elsewhere while the assistant started is left there', async () => {
  const { change } = await openComposer({ disabled: true }, <input aria-label="Поиск" />);
  // The composer remembers what had the focus when it became disabled. Another element has it by
  // the time it is enabled, so the focus stays there.
  await userEvent.click(page.getByLabelText('Поиск'));
  await change({ disabled: false });
  await expect.element(field).toBeEnabled();
  await expect.element(page.getByLabelText('Поиск')).toHaveFocus();
});

test('a new start of the assistant leaves whoever works in a dialog there', async () => {
  const { change } = await openComposer(
    {},
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Настройки</DialogTitle>
      </DialogContent>
    </Dialog>,
  );
  const close = page.getByRole('button', { name: 'Закрыть' });
  await expect.element(close).toHaveFocus();
  const onLeave = vi.fn();
  // Listening for blur also catches a focus that leaves and comes back, which a look at the end
  // would miss.
  close.element().addEventListener('blur', onLeave);
  await change({ disabled: true });
  await change({ disabled: false });
  expect(onLeave).not.toHaveBeenCalled();
});

test('a chat with files cannot become a temporary one', async () => {
  const { composer } = await openComposer(
    {},
    <TemporaryToggle pressed={false} hint="Ctrl+Shift+N" onChange={() => {}} />,
  );
  const toggle = page.getByRole('button', { name: 'Временный' });
  await expect.element(toggle).toBeEnabled();
  await composer.add({ id: 'a', type: 'file', name: 'a', contentType: 'a/b', status: { type: 'complete' } });
  await expect.element(toggle).toBeDisabled();
  await userEvent.hover(toggle, { force: true });
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Сначала уберите файлы.');
  // A file is enough to send, even with no text beside it.
  await expect.element(send).toBeEnabled();
});

test('another text takes the place of the whole, ready to be filled in and to be taken back', async () => {
  const { composer } = await openComposer({}, null, 'Бы');
  await userEvent.keyboard('ло');
  // Thirty line breaks push the first placeholder below the 12 rows that the field can show, so it
  // has to scroll to get there.
  replaceFieldText(area(), `${'\n'.repeat(30)}Письмо [кому] о [чём]`, composer.setText);
  await expect.poll(() => area().scrollTop).toBeGreaterThan(0);
  // `[кому]` is selected, so the name replaces it, brackets included.
  await userEvent.keyboard('Анне');
  expect(composer.state.text.trim()).toBe('Письмо Анне о [чём]');
  // Five steps back: four letters of the name and the replacement, which has to count as one.
  await userEvent.keyboard('{ControlOrMeta>}zzzzz{/ControlOrMeta}');
  await expect.element(field).toHaveValue('Было');
});

test('the field grows up to 12 rows, and then keeps the one that is written in view', async () => {
  const { composer } = await openComposer();
  const height = () => area().getBoundingClientRect().height;
  // An empty field is one row high, and that is the measure for the others.
  const row = height();
  const rows = async (count: number) => {
    composer.setText('\n'.repeat(count - 1));
    await expect.element(field).toHaveValue('\n'.repeat(count - 1));
    return height() / row;
  };
  expect(await rows(5)).toBeCloseTo(5);
  expect(await rows(12)).toBeCloseTo(12);
  expect(await rows(40)).toBeCloseTo(12);
  await userEvent.keyboard('- а{Shift>}{Enter}{/Shift}');
  expect(area().scrollTop).toBeCloseTo(area().scrollHeight - area().clientHeight, 0);
});

/**
 * Gathers what makes rows hard to match: a tab, a word of 70 letters, 90 spaces in a row, mentions
 * near the ends of rows, empty lines and a break at the very end.
 */
const LETTERS = `Сначала (/report), потом «/mail» и\tтаб, ${'и'.repeat(70)}${' '.repeat(90)}AVA
${'строка, в которой перенос приходится на /sales-in-may или на /mail — как выйдет. '.repeat(9)}

конец
`;

/** Letters of one line that are drawn in several pieces begin at fractions of a pixel of their own. */
const ROUNDING = 60;

/** The picture of the composer with only these letters in it. */
async function inkOf(letters: 'own' | 'drawn'): Promise<Uint8ClampedArray> {
  const style = document.createElement('style');
  style.textContent = {
    own: '[data-composer-highlight] { visibility: hidden } [data-composer-input] { color: var(--foreground) !important }',
    drawn: '[data-skill-token] { background: none !important }',
  }[letters];
  // Otherwise the picture could catch a colour halfway through its change.
  style.textContent += '* { transition: none !important }';
  document.head.append(style);
  const picture = await page.screenshot({ element: box(), save: false });
  style.remove();
  const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob());
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
  context.drawImage(bitmap, 0, 0);
  return context.getImageData(0, 0, bitmap.width, bitmap.height).data;
}

test.each([1, 1.25])('at a zoom of %d, the letters stand where those of the field are', async (zoom) => {
  const { composer } = await openComposer({}, <style>{`:root { zoom: ${zoom} }`}</style>);
  composer.setText(LETTERS);
  await expect.element(field).toHaveValue(LETTERS);
  // The second value is far past the end, and the browser stops at the last possible position.
  for (const scrollTop of [31, 10_000]) {
    area().scrollTop = scrollTop;
    const own = await inkOf('own');
    const drawn = await inkOf('drawn');
    // Compares single colour channels, four to a pixel, so the share below is one of channels too.
    const differing = own.filter((value, index) => Math.abs(value - (drawn[index] ?? 0)) > ROUNDING).length;
    expect(differing / own.length).toBeLessThan(0.001);
  }
});

test.each([1, 1.25])(
  'at a zoom of %d, a mention in a long text stands out where it is, and takes the pointer',
  async (zoom) => {
    const { composer } = await openComposer({}, <style>{`:root { zoom: ${zoom} }`}</style>);
    const text = `${LETTERS.repeat(40)}начало /mail конец\n${LETTERS.repeat(40)}`;
    composer.setText(text);
    await expect.element(field).toHaveValue(text);
    // Followed by `конец`, the mention occurs once in the text, between 40 copies on either side.
    const caret = text.indexOf('/mail конец') + '/mail'.length;
    // Setting a selection does not scroll the field, but getting the focus again does.
    area().setSelectionRange(caret - 2, caret - 2);
    area().blur();
    area().focus();
    const isMark = (mark: Element) =>
      mark.textContent === '/mail' && mark.parentElement?.textContent?.includes('начало');
    await expect.poll(() => [...document.querySelectorAll('[data-skill-token]')].some(isMark)).toBe(true);
    // Each mark lies over its own letters: the field finds the same ones under it.
    for (const mark of document.querySelectorAll<HTMLElement>('[data-skill-token]')) {
      const { left, top, width, height } = mark.getClientRects()[0]!;
      const view = area().getBoundingClientRect();
      // A mention broken over two rows has no single rectangle to probe, and one cut off by the
      // field's edge cannot be probed whole.
      if (mark.getClientRects().length > 1 || top < view.top || top + height > view.bottom) continue;
      // Lets the point fall through the mark to the field below it.
      mark.style.pointerEvents = 'none';
      // A pixel inside either edge gives the offsets before the first letter and after the last:
      // 100 and 105 for a `/mail` that begins at 100.
      const under = [left + 1, left + width - 1].map(
        (x) => document.caretPositionFromPoint(x, top + height / 2)!.offset,
      );
      mark.style.pointerEvents = '';
      expect(text.slice(...under)).toBe(mark.textContent);
      await userEvent.click(page.elementLocator(mark));
      expect(area().selectionStart).toBe(under[1]);
    }
  },
);
