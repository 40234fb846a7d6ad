/*
 * Works the controls under questions and answers in a real browser: editing, writing anew, the
 * picker of variants, copying and forking, with one test of the clock at the end that renders
 * nothing. Most tests open a prepared chat, act through roles and visible labels, and wait for
 * «Новый ответ», the text a new answer gets unless a test brings its own run. Clipboard calls are
 * replaced by spies where their content matters.
 */
import { expect, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { readClock, subscribeToClock } from '../../state/now.ts';
import { messageField } from '../../testing/message-field.ts';
import { answered, asked, openThread } from '../../testing/open-thread.tsx';
import { read, text } from '../../testing/test-parts.ts';
import { useCopyPassages } from './copy-passages.ts';

/**
 * Locators look the page up anew at each use, so these stay valid when a variant is swapped. An
 * expectation on one that matches several elements fails, so using it without first() or last()
 * also says that there is just one.
 */
const questions = page.getByRole('article', { name: 'Вы' });
const answers = page.getByRole('article', { name: 'Ассистент' });
const button = (name: string) => page.getByRole('button', { name });
const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const CHAT = [asked('Раз'), answered([text('Один')]), asked('Два'), answered([text('Пара')])];

test('a changed question is answered anew, and the old one stays in the picker with what followed it', async () => {
  await openThread(CHAT);
  await userEvent.click(questions.first().getByRole('button', { name: 'Изменить' }));
  // Typed without a click into the field: opening the editor must focus it with the caret at the
  // end, or the text wouldn't become «Раз и два».
  await userEvent.keyboard(' и два{Enter}');
  // Matching a single question also shows that «Два», which followed the old variant, has left the
  // view.
  await expect.element(questions).toHaveTextContent(/^Раз и два.*2 \/ 2$/);
  await expect.element(answers).toHaveTextContent('Новый ответ');
  await expect.element(messageField).toHaveFocus();

  await userEvent.click(button('Предыдущий вариант'));
  await expect.element(questions.last()).toHaveTextContent('Два');
  await expect.element(questions.first()).toHaveTextContent(/^Раз.*1 \/ 2$/);
});

test('while an earlier answer is written anew, the picker tells already where the later messages are', async () => {
  await openThread(CHAT, {
    async *run() {
      yield { content: [text('Новый')], status: { type: 'running' } };
      // Never resolves, so the answer is still running when the picker is checked.
      await new Promise(() => {});
    },
  });
  await userEvent.click(answers.first().getByRole('button', { name: 'Сгенерировать заново' }));
  await expect.element(answers).toHaveTextContent(/Новый.*2 \/ 2$/);
});

test('the buttons of the picker keep their place and the focus, whatever the variants bring', async () => {
  // Sixty paragraphs against one short line: the swap changes the height so much that the picker
  // would jump if nothing held it in place.
  await openThread([asked('Раз'), answered([text('Строка\n\n'.repeat(60))])]);
  await userEvent.click(button('Изменить'));
  await userEvent.keyboard(' и два{Enter}');
  await expect.element(answers).toHaveTextContent('Новый ответ');
  const previous = button('Предыдущий вариант');
  const place = () => {
    const { x, y } = previous.element().getBoundingClientRect();
    return { x, y };
  };
  const before = place();
  await userEvent.click(previous);
  await expect.element(answers).toHaveTextContent('Строка');
  await expect.element(previous).toHaveFocus();
  // Polled, since the place may settle a moment after the new content is drawn.
  await expect.poll(place).toEqual(before);
  // The first Enter finds no earlier variant and must not cost the button its focus; Tab goes on
  // to the next button, and the second Enter brings the newer answer back.
  await userEvent.keyboard('{Enter}{Tab}{Enter}');
  await expect.element(answers).toHaveTextContent('Новый ответ');
});

test('a change that was begun belongs to its variant, and to the place where one was in it', async () => {
  const { thread } = await openThread([asked('Раз'), answered([text('Один')]), asked('Ещё'), answered([text('Пара')])]);
  await userEvent.click(questions.first().getByRole('button', { name: 'Изменить' }));
  await userEvent.keyboard(' и два{Enter}');
  await expect.element(answers).toHaveTextContent('Новый ответ');
  // The same words as the second question of the old variant, so a draft kept by text instead of
  // by message would turn up in both.
  thread.append({ text: 'Ещё' });
  // Until the second answer is there, last() could still mean an earlier message.
  await expect.poll(() => answers.elements().length).toBe(2);
  await userEvent.click(questions.last().getByRole('button', { name: 'Изменить' }));
  const field = page.getByRole('textbox', { name: 'Изменить сообщение' });
  // The field now holds «Ещё раз», with the caret moved to its start.
  await userEvent.keyboard(' раз{Home}');
  await userEvent.click(page.getByRole('log'));
  // Focused by script, because a click would set the caret itself. «А » then lands in front only
  // if the caret was kept.
  (field.element() as HTMLElement).focus();
  await userEvent.keyboard('А ');
  await expect.element(field).toHaveValue('А Ещё раз');

  await userEvent.click(button('Предыдущий вариант'));
  await expect.element(answers.last()).toHaveTextContent('Пара');
  // The old variant's «Ещё» was never being edited, so no field may be open there.
  await expect.element(field).not.toBeInTheDocument();
  await userEvent.click(button('Следующий вариант'));
  await expect.element(field).toHaveValue('А Ещё раз');
});

test('an older variant that is answered anew is the one that goes on', async () => {
  await openThread([asked('Раз'), answered([text('Один')])], { onFork: vi.fn() });
  await userEvent.click(button('Изменить'));
  await userEvent.keyboard(' и два{Enter}');
  await expect.element(answers).toHaveTextContent('Новый ответ');
  await userEvent.click(button('Предыдущий вариант'));
  const fork = questions.getByRole('button', { name: 'Создать ветку' });
  // The older variant is only being looked at, so it can't be forked. Writing it anew below makes
  // it the current one, and the button comes back.
  await expect.element(fork).not.toBeInTheDocument();
  await userEvent.click(button('Сгенерировать заново'));
  await expect.element(fork).toBeInTheDocument();
});

test('Escape gives a change up, and a blank text can’t be saved', async () => {
  await openThread(CHAT);
  const edit = () => userEvent.click(questions.last().getByRole('button', { name: 'Изменить' }));
  await edit();
  await userEvent.clear(page.getByRole('textbox', { name: 'Изменить сообщение' }));
  await expect.element(button('Сохранить')).toBeDisabled();
  // The field was emptied before, so the old text can only return if the change is dropped.
  await userEvent.keyboard('{Escape}');
  await expect.element(questions.last()).toHaveTextContent('Два');
});

test('an answer is copied as it was written, and beside it as it is drawn, for documents and letters', async () => {
  // Keeps the clipboard item, so that both of its formats can be read back.
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  const source = `## Итог
*Рост* [по месяцам](https://example.org/?a=1&b=2), $$x^2$$ и $$S \\approx 0{,}5$$[^1]

| Месяц | Сумма |
|---|---:|
| **Март** | a<b |

1. [x] \`раз\`

![Точка](${PICTURE})

[^1]: Без НДС`;
  await openThread([asked('Раз'), answered([read('a.txt'), text(source)])]);
  // Both formulas have to be drawn before the copy, as the HTML is compared with them in it.
  await expect.poll(() => document.querySelectorAll('.katex').length).toBe(2);
  await userEvent.click(answers.getByRole('button', { name: 'Скопировать' }));
  // The first call's first argument is a list of items, of which the first is wanted.
  const item = write.mock.calls[0]?.[0][0];
  const copied = async (type: string) => (await item?.getType(type))?.text();
  // Equal to the source to the letter, so the step that read «a.txt» leaves no trace.
  expect(await copied('text/plain')).toBe(source);
  // What other programs can't draw is turned into plain signs: the second formula becomes «S ≈
  // 0,5» with no-break spaces, the ticked box ☑, and the footnote a raised number with a paragraph
  // at the end. Characters with a meaning in HTML are escaped, as in a&lt;b.
  expect(await copied('text/html')).toBe(
    [
      '<h2>Итог</h2>',
      '<p><em>Рост</em> <a href="https://example.org/?a=1&amp;b=2">по месяцам</a>, x^2 и S\u00a0≈\u00a00,5<sup>1</sup></p>',
      '<table border="1" cellspacing="0" cellpadding="4"><thead><tr><th>Месяц</th><th align="right">Сумма</th></tr></thead>',
      '<tbody><tr><td><strong>Март</strong></td><td align="right">a&lt;b</td></tr></tbody></table>',
      '<ol><li>☑ <code>раз</code></li></ol>',
      `<p><img src="${PICTURE}" alt="Точка" width="48"></p>`,
      '<p><sup>1</sup> Без НДС</p>',
    ].join(''),
  );
});

test('a marked passage is copied without the looks and buttons of the program', async () => {
  const source = `# Итог\n*Рост **велик***\n\n- раз\n- два\n\n|Месяц|\n|---|\n|Март|\n\n\`\`\`ts\nconst a = 1;\n\`\`\`\n\nКонец`;
  await renderHook(useCopyPassages);
  await openThread([asked('Что там?\nИ как?'), answered([text(source)])]);
  // The last word of the source: once it is there, the whole answer can be selected.
  await expect.element(answers).toHaveTextContent('Конец');
  let copied: readonly (string | undefined)[] = [];
  // Has to run after the hook has filled the clipboard data. It is registered later, and on the
  // window, which a bubbling event reaches last.
  const hear = ({ clipboardData }: ClipboardEvent) => {
    copied = ['text/plain', 'text/html'].map((type) => clipboardData?.getData(type));
  };
  addEventListener('copy', hear);
  // Finds the first text node that holds the words and where they begin in it. They must lie
  // within one node: if none has them, the offset stays -1, which no selection accepts.
  const place = (words: string): [Text, number] => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    let offset = -1;
    while (offset < 0 && texts.nextNode()) offset = (texts.currentNode as Text).data.indexOf(words);
    return [texts.currentNode as Text, offset];
  };
  const copy = (first: string, last: string) => {
    const [end, offset] = place(last);
    // From the start of the first words to the end of the last: «аз» to «два» begins one letter
    // into «раз».
    getSelection()?.setBaseAndExtent(...place(first), end, offset + last.length);
    // Fires the copy event before it returns, so the listener has already stored the result.
    document.execCommand('copy');
    return copied;
  };
  // Part of a single heading is just words; emphasis, as the next case shows, goes along.
  expect(copy('Ито', 'Ито')).toEqual(['Ито', 'Ито']);
  expect(copy('ели', 'ели')[1]).toBe('<em><strong>ели</strong></em>');
  expect(copy('аз', 'два')[1]).toBe('<ul><li>аз</li><li>два</li></ul>');
  // A selection across two messages gives each a block of its own, and the heading is whole
  // because it lies between the ends.
  expect(copy('как?', 'Рост')[1]).toBe('<div>как?</div><div><h1>Итог</h1><p><em>Рост</em></p></div>');
  const table = '<table border="1" cellspacing="0" cellpadding="4"><tbody><tr><td>Март</td></tr></tbody></table>';
  // The selection begins in the body of the table, so the head row is missing. The language label
  // above the code is no part of the text.
  expect(copy('Март', 'Кон')).toEqual([
    expect.not.stringContaining('ts'),
    `${table}<pre><code>const a = 1;\n</code></pre><p>Кон</p>`,
  ]);
  removeEventListener('copy', hear);
});

test('an answer is copied without its steps, written again, or made the end of a new chat', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // The rich copy is refused, which must lead to the plain one.
  vi.spyOn(navigator.clipboard, 'write').mockRejectedValue(new DOMException('', 'NotAllowedError'));
  const onFork = vi.fn();
  // The texts are trimmed, the blank one is dropped and the rest is joined by an empty line, which
  // gives «Сначала прочитаю.», a gap and «Готово.».
  const steps = answered([text(' Сначала прочитаю. '), read('a.txt'), text(' '), text('Готово.')]);
  await openThread([asked('Раз'), steps, asked('Два'), answered([read('a.txt')])], { onFork });
  await userEvent.click(answers.first().getByRole('button', { name: 'Скопировать' }));
  expect(writeText).toHaveBeenCalledWith('Сначала прочитаю.\n\nГотово.');
  await expect.element(answers.last().getByRole('button', { name: 'Создать ветку' })).toBeVisible();
  // The last answer consists of a step alone: it can be forked, but has no text to copy.
  expect(answers.last().getByRole('button', { name: 'Скопировать' }).query()).toBeNull();

  await userEvent.click(answers.first().getByRole('button', { name: 'Создать ветку' }));
  // Index 1 is the first answer, counted from zero. The list still holds all 4 messages, so
  // cutting it is left to the receiver.
  expect(onFork).toHaveBeenCalledWith({ index: 1, messages: expect.objectContaining({ length: 4 }) });

  await userEvent.click(answers.first().getByRole('button', { name: 'Сгенерировать заново' }));
  await expect.element(answers).toHaveTextContent('Новый ответ');
  await expect.element(answers).toHaveTextContent('2 / 2');
});

test('the actions of an earlier message show for whoever comes to them by keyboard', async () => {
  await openThread(CHAT);
  const copy = questions.first().getByRole('button', { name: 'Скопировать' });
  // The opacity is set on the row around the button, not on the button.
  const shown = () => getComputedStyle(copy.element().parentElement as Element).opacity;
  await expect.element(copy).toBeInTheDocument();
  expect(shown()).toBe('0');
  // Puts the focus on the feed, from where one Tab reaches the first button in it. That works
  // because the hidden actions are transparent but still in the page.
  await userEvent.click(page.getByRole('log'));
  await userEvent.keyboard('{Tab}');
  await expect.element(copy).toHaveFocus();
  await expect.poll(shown).toBe('1');
});

test('an answer that failed with the advice to write it anew has a button of that name, and only one', async () => {
  const error = 'Связь прервалась. Проверьте интернет и нажмите «Сгенерировать заново».';
  await openThread([asked('Раз'), answered([text('Од')], { status: { type: 'incomplete', reason: 'error', error } })]);
  // Exact, because the error text contains the same words within a longer sentence.
  await expect.element(page.getByText('Сгенерировать заново', { exact: true })).toBeVisible();
  await expect.element(button('Повторить')).not.toBeInTheDocument();
  await userEvent.click(button('Сгенерировать заново'));
  await expect.element(answers).toHaveTextContent('Новый ответ');
});

test('only the last answer shows its actions by itself', async () => {
  await openThread([asked('Раз'), answered([text('Один')]), asked('Два'), answered([text('Пара')])]);
  const opacityAt = (answer: Locator) => {
    const copy = answer.getByRole('button', { name: 'Скопировать' }).element();
    return getComputedStyle(copy.parentElement as Element).opacity;
  };
  // Read together in one poll, so both values have to hold at the same moment.
  await expect.poll(() => [answers.first(), answers.last()].map(opacityAt)).toEqual(['0', '1']);
});

test('a note of the application is no message of the person’s, and has no actions', async () => {
  await openThread([asked('Напоминание /навык', { metadata: { custom: { note: 'task' } } })]);
  // The skill's name has to stay plain text within the note.
  await expect.element(page.getByRole('article', { name: 'Примечание' })).toHaveTextContent('Напоминание /навык');
  expect(document.querySelector('[data-user-message]')).toBeNull();
  expect(page.getByRole('log').getByRole('button').query()).toBeNull();
});

test('a chat of another device can be read, and continued here', async () => {
  const onContinueHere = vi.fn();
  await openThread(CHAT, { readOnly: true, onContinueHere });
  await userEvent.click(button('Продолжить здесь'));
  expect(onContinueHere).toHaveBeenCalled();
  // Waiting for the copy button shows that the messages are drawn, so the immediate checks for
  // absence below mean something.
  await expect.element(questions.last().getByRole('button', { name: 'Скопировать' })).toBeInTheDocument();
  for (const name of ['Изменить', 'Сгенерировать заново']) expect(button(name).query()).toBeNull();
  expect(messageField.query()).toBeNull();
});

test('times are told anew every half a minute, but only while somebody can see them', () => {
  vi.useFakeTimers();
  // Lets the test decide whether the page counts as visible.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  const told = vi.fn();
  const stop = subscribeToClock(told);
  vi.advanceTimersByTime(30_000);
  expect(told).toHaveBeenCalledTimes(1);
  hidden.mockReturnValue(true);
  // Ten further half minutes pass while hidden, and the count stays at 1.
  vi.advanceTimersByTime(300_000);
  expect(told).toHaveBeenCalledTimes(1);
  hidden.mockReturnValue(false);
  // Coming back into view tells the time at once, without waiting for the next half minute.
  document.dispatchEvent(new Event('visibilitychange'));
  expect(told).toHaveBeenCalledTimes(2);
  // An exact comparison works because the faked time stands still between the two readings.
  expect(readClock()).toBe(Date.now());
  // Before the real timers return, so that the clock is stopped under the same timers that it was
  // started with.
  stop();
  vi.useRealTimers();
});
