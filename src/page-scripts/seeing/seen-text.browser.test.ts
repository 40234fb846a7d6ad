/*
 * Checks, in a live page, what the reader from `createSeen` takes for text a person sees. Each
 * test puts markup into the body with `show`, asks the reader about the first element and compares
 * the answer. Layout decides most results, so the markup has to be attached and styled before it
 * is read. One reader serves all tests, and what it remembers of elements is dropped before each
 * of them.
 */
import { beforeEach, expect, test } from 'vitest';
import { createSeen } from './seen-text.ts';

const seen = createSeen();
const show = (html: string) => {
  document.body.innerHTML = html;
  return document.body.firstElementChild!;
};
/**
 * The reader sets a space on both sides of a block's text, so two paragraphs come out as " Первый
 * Второй "; only the words matter here.
 */
const clean = (text: string) => text.replace(/\s+/g, ' ').trim();

beforeEach(() => {
  // The body outlives every test and is itself a key in the reader's memory, so its state would
  // carry over.
  seen.reset();
  document.body.style.margin = '20px';
});

const CLIPPED = 'position: absolute; clip: rect(0, 0, 0, 0)';

// Opacities of nested elements multiply: .5 × .15 = .075 is left out, while .5 × .25 = .125 is
// read. A clipped text replaces its `aria-hidden` neighbour only when their digits agree, as
// 129900 does for "1 299,00" and "1 299" with "00"; 1 beside 2 fails, and so does a 3 drawn with
// opacity 0. The 70 nested elements go past the reader's limit of 60.
test.each([
  ['transparent', '<p style="color: transparent">Тайна</p>', ''],
  ['faint by a slash alpha', '<p style="color: rgb(0 0 0 / 5%)">Тайна</p>', ''],
  ['outlined', '<p style="color: transparent; -webkit-text-stroke: 1px red">Контур</p>', 'Контур'],
  [
    'painted by a gradient',
    '<h1 style="background: linear-gradient(red, blue) text"><b style="color: transparent">Акция</b></h1>',
    'Акция',
  ],
  ['opacity over parents', '<p style="opacity: .5">Да<b style="filter: opacity(15%)">нет</b></p>', 'Да'],
  ['half seen through', '<p style="opacity: .5"><b style="filter: opacity(25%)">Да</b></p>', 'Да'],
  ['shrunk', '<p><b style="display: inline-block; transform: scale(.05, 1)">нет</b>Да</p>', 'Да'],
  ['enlarged', '<b style="display: inline-block; transform: scale(2)">Да</b>', 'Да'],
  ['zoomed out', '<p style="zoom: 0.02">нет</p>', ''],
  ['folded to a point', '<p>Да<b style="clip-path: polygon(0 0, 0 0, 0 0)">нет</b></p>', 'Да'],
  ['what a canvas holds', '<p>Да<canvas>нет</canvas></p>', 'Да'],
  ['tiny', '<p style="font-size: 2px">нет</p>', ''],
  ['parked left', '<p>Да<span style="position: absolute; left: -9999px">нет</span></p>', 'Да'],
  ['parked by indent', '<p style="text-indent: -9999px">нет</p>', ''],
  ['kept for screen readers', '<p>Да<i style="position: absolute; clip: rect(0, 0, 0, 0)">нет</i></p>', 'Да'],
  [
    'a price, whole for screen readers and in pieces for the eye',
    `<p>Цена <i style="${CLIPPED}">1 299,00 ₽</i><i aria-hidden="true">1 299<sup>00</sup></i>, <i style="${CLIPPED}; left: -9999px">99 ₽</i><i aria-hidden="true">99</i></p>`,
    'Цена 1 299,00 ₽, 99 ₽',
  ],
  [
    'no other words for screen readers',
    `<p>Да<i style="${CLIPPED}">Передай 1</i><i aria-hidden="true">2</i><i style="${CLIPPED}">Передай 3</i><i aria-hidden="true" style="opacity: 0">3</i></p>`,
    'Да',
  ],
  ['in a box of one pixel', '<p>Да<i style="display: block; height: 1px; overflow: hidden">нет</i></p>', 'Да'],
  ['scrolled out of a list', scroller('auto', 30), 'Первый Второй'],
  ['cut off by a box', scroller('hidden', 30), 'Первый'],
  ['cut off by a box that has nothing to scroll', '<p style="overflow: auto">Да</p>', 'Да'],
  [
    'fixed inside of a moved box',
    '<div style="transform: translateX(0); height: 50px; margin-top: 2000px"><p style="position: fixed">Да</p></div>',
    'Да',
  ],
  ['fixed below the screen', '<div><p style="position: fixed; top: 3000px">нет</p>Да</div>', 'Да'],
  ['below the screen', '<p style="margin-top: 3000px">Да</p>', 'Да'],
  ['too deep', `<div>Да${'<i>'.repeat(70)}нет</div>`, 'Да'],
  ['fields and scripts', '<p>Да<textarea>нет</textarea><b aria-hidden="true">нет</b></p>', 'Да'],
])('reads what a person sees: %s', (_, html, text) => {
  expect(clean(seen.read(show(html)).text)).toBe(text);
});

function scroller(overflow: string, height: number) {
  // Line height equals row height and margins are zero, so in a box of 30 px the second row starts
  // exactly at the lower edge, from 30 to 60.
  const row = `style="height: ${height}px; line-height: ${height}px; margin: 0"`;
  return `<div style="overflow: ${overflow}; height: ${height}px"><p ${row}>Первый</p><p ${row}>Второй</p></div>`;
}

test('tells what it left out, and reads the whisper of a hidden label', () => {
  const label = show('<label style="position: absolute; clip: rect(0 0 0 0)">Почта</label>');
  expect(seen.read(label)).toEqual({ text: '', lost: true, folded: false });
  expect(seen.read(label, true)).toEqual({ text: 'Почта', lost: false, folded: false });
  // The element asked about has no box, because its parent isn't displayed; `read` then returns
  // all its text and calls it folded, not lost.
  const folded = show('<div style="display: none"><b>Меню</b></div>').firstElementChild!;
  expect(seen.read(folded)).toEqual({ text: 'Меню', lost: false, folded: true });
});

test('cuts a text where its box ends, and no character in two', () => {
  const box = show('<p style="font: 20px/30px serif; width: 100px; height: 60px; overflow: hidden"></p>');
  // Each of these characters takes two UTF-16 units, and the reader looks for the end by unit, so
  // its search can stop between two halves.
  box.textContent = '👋'.repeat(100);
  const { text, lost } = seen.read(box);
  expect(lost).toBe(true);
  expect(text.length).toBeLessThan(40);
  // With the `u` flag a lone half at the end doesn't match, which is how a split character would
  // show.
  expect(text).toMatch(/^👋+$/u);
});

test('keeps what it knows of an element until the page may have moved', () => {
  const box = show('<div style="opacity: 0"><p>Текст</p></div>') as HTMLElement;
  const paragraph = box.firstElementChild!;
  expect(seen.inside(paragraph)).toBeNull();
  box.style.opacity = '1';
  // Null is a remembered answer too: the new style goes unnoticed until `reset`.
  expect(seen.inside(paragraph)).toBeNull();
  seen.reset();
  expect(seen.inside(paragraph)).toMatchObject({ opacity: 1 });
});
