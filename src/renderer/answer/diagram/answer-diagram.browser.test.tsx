/*
 * Checks in a real browser how an answer shows a mermaid block. The tests render whole answers
 * through `AnswerMarkdown` and find the drawing by its accessible name, so they pass through
 * parsing, refusal, drawing and the stage together. Drawing is asynchronous, so each test waits
 * for the picture or the fallback text before it reads sizes, colours or markup.
 */
import '../../theme.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emulateMedia } from '../../testing/emulate-media.ts';
import { answerHtml } from '../answer-html.ts';
import { AnswerMarkdown } from '../answer-markdown.tsx';
// An answer fetches it later, which would count as time of the first test.
import './draw-diagram.ts';

/**
 * The `click` line asks for a link on a node, so that the first test can check that no anchor is
 * left in the drawing.
 */
const FLOW = 'flowchart LR\n  draft[Черновик] --> archive[(Архив)]\n  click draft "https://example.org"';
/**
 * Found anew at each use, so the tests can share it. The name is on the element around the SVG,
 * which itself is hidden from the accessibility tree.
 */
const diagram = page.getByRole('img', { name: 'Схема' });

/**
 * With `open` the closing fence is left out and the answer counts as running, as while its text
 * still arrives.
 */
const answer = (source: string, open = false) => (
  <div style={{ width: 700 }}>
    <AnswerMarkdown text={`\`\`\`mermaid\n${source}${open ? '' : '\n```'}`} running={open} status="" />
  </div>
);

test('a diagram is drawn once it is whole, and anew in the colours of another theme', async () => {
  // Cut off in the middle of a label, where drawing would fail.
  const { rerender } = await render(answer('flowchart LR\n  draft[Чер', true));
  await expect.element(page.getByText('Рисую схему…')).toBeVisible();
  await rerender(answer(FLOW));
  await expect.element(diagram).toHaveTextContent('ЧерновикАрхив');
  expect(diagram.element().querySelector('a')).toBeNull();

  // Six-digit colours in the order of the markup, so another theme gives another string.
  const colours = () =>
    diagram
      .element()
      .innerHTML.match(/#[\da-f]{6}\b/gi)
      ?.join();
  const light = colours();
  await emulateMedia({ 'prefers-color-scheme': 'dark' });
  // The new drawing comes later, and the old one may stand until then.
  await expect.poll(colours).not.toBe(light);
  expect(colours()).toContain('#ebe6df');
});

test('a diagram is copied with its answer as a picture, in its own size', async () => {
  await render(answer(FLOW));
  await expect.element(diagram).toBeVisible();
  const copy = document.createElement('div');
  copy.innerHTML = await answerHtml([...document.querySelectorAll('.answer')]);
  const picture = copy.querySelector('img');
  // The natural width is known only once the picture is decoded.
  await picture?.decode();
  // Labels and buttons must not come along as text beside the picture.
  expect(copy.textContent).toBe('');
  expect(picture?.src).toMatch(/^data:image\/png/);
  expect(picture?.naturalWidth).toBeGreaterThan(200);
});

test('a high diagram shows its beginning, and all of it over the window', async () => {
  const steps = Array.from({ length: 90 }, (_, index) => `  Анна->>Пётр: шаг ${index}`);
  await render(answer(['sequenceDiagram', ...steps].join('\n')));
  await expect.element(diagram).toBeVisible();
  // The scrolling element directly around the drawing.
  const stage = () => diagram.element().parentElement as HTMLElement;
  expect(stage().clientHeight).toBeLessThan(520);
  // A drawing that began above the stage's edge would have a part that no scrolling reaches.
  expect(diagram.element().getBoundingClientRect().top).toBeGreaterThanOrEqual(stage().getBoundingClientRect().top);

  const button = page.getByRole('button', { name: 'На весь экран' });
  await userEvent.click(button);
  await expect.element(page.getByRole('dialog', { name: 'Схема' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(button).toHaveFocus();
});

// The first source gets as far as mermaid, which rejects it. The second has 13 + 2700 × 20 =
// 54,013 characters, over the limit of 50,000, and is refused before mermaid sees it.
test.each([
  ['can’t be read', 'flowchart LR\n  draft[[[ -->'],
  ['is too long', `flowchart LR\n${'  draft --> archive\n'.repeat(2700)}`],
])('a diagram that %s shows as its text', async (_why, source) => {
  await render(answer(source));
  await expect.element(page.getByText('draft').first()).toBeVisible();
  expect(document.querySelector('[data-answer-diagram-source]')).not.toBeNull();
});
