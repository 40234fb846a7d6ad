/*
 * Runs the page commands against small pieces of HTML written into the body of a live document,
 * and checks what they answer in marks, Russian lines and reasons. Most tests call `show` first
 * and then `resolve`, which passes steps to the `targets` command. Numbers are read out of what
 * `look` prints, since later steps can only name an element by a number the page has already
 * given. The document and its address are shared by the tests, so each one starts from an empty
 * body.
 */
import { beforeEach, expect, test } from 'vitest';
import type { CursorStep } from '../../shared/cursor-step.ts';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { seePart } from './see-part.ts';

const { ask } = startTestRuntime(seePart);
const click = (target: unknown): CursorStep => ({ primitive: 'click', target });
/**
 * No `doc` is passed, so the check for numbers from another page is left out and each number is
 * looked up as it is.
 */
const resolve = (...steps: CursorStep[]) => ask('targets', { steps });
/**
 * Replaces all elements, even if the HTML is the same as before; marks set on the old ones go with
 * them.
 */
const show = (html: string) => {
  document.body.innerHTML = html;
};

beforeEach(() => show(''));

test('names a target by number, selector and text, and marks it', async () => {
  show('<button id="buy">Купить</button><p>Просто текст</p><input data-pax="a7" aria-label="Город">');
  const [number] = /b\d+/.exec(await ask('look', {})) ?? [];
  const { steps, lines, error } = await resolve(
    click(number),
    click('#buy'),
    click({ text: 'просто текст', anchor: [0, 0] }),
    { primitive: 'type', target: { pax: 'a7' }, params: { text: 'Казань' } },
    click({ x: 5, y: 6 }),
    { primitive: 'scroll' },
  );
  expect(error).toBeNull();
  const mark = document.querySelector('#buy')!.getAttribute('data-pax-tmp');
  // The first click puts a temporary mark on the button and the second finds it there, so both
  // carry the same one. `text` is dropped from the third target while `anchor` stays, and a point
  // or a missing target passes unchanged.
  expect(steps.map(({ target }) => target)).toEqual([
    { pax: mark },
    { pax: mark },
    { anchor: [0, 0], pax: expect.stringMatching(/^t\d+r$/) },
    { pax: 'a7' },
    { x: 5, y: 6 },
    undefined,
  ]);
  // Each step has a line at the same index; the scroll without a target has null there.
  expect(lines).toEqual([
    `клик ${number} «Купить»`,
    `клик ${number} «Купить»`,
    'клик по тексту «Просто текст» (не кнопка и не ссылка)',
    expect.stringMatching(/^ввод f\d+ «Казань»$/),
    'клик в точку 5,6',
    null,
  ]);
});

test.each([
  [click('b999'), 'клик: номера b999 нет на этой странице'],
  [click('#nothing'), 'клик: нет элемента #nothing'],
  [click('a[['), 'клик: неверный селектор a[['],
  [click({ text: 'Нет такого' }), 'клик: на странице нет «Нет такого»'],
  [click({ pax: '"]' }), 'клик: элемент исчез со страницы'],
  [{ primitive: 'type' }, 'ввод: нет цели: клик «в центр» не делаю'],
  [click('#hidden'), 'клик: «Выйти» скрыто в «Профиль» → b'],
])('says why a step can not be done: %j', async (step, why) => {
  show(
    '<button aria-expanded="false">Профиль</button><div hidden><button id="hidden">Выйти</button></div><i id="a">a</i>',
  );
  // The click on `#a` comes first and succeeds, so its line is kept and the error points at index
  // 1, the second step.
  expect(await resolve(click('#a'), step)).toMatchObject({
    lines: [expect.any(String)],
    error: { i: 1, why: expect.stringContaining(why) },
  });
});

test('says that a numbered element is gone', async () => {
  show('<button>Купить</button>');
  const [number] = /b\d+/.exec(await ask('look', {})) ?? [];
  // The same HTML makes a new button, while the number still belongs to the one that was removed.
  show('<button>Купить</button>');
  expect((await resolve(click(number))).error?.why).toBe(`клик: ${number} устарел: элемент исчез со страницы`);
});

test.each([
  ['<button>Принять все</button><button>Отклонить</button>', 'Отклонить'],
  ['<button>Позже</button><button aria-label="Закрыть">✕</button>', 'Закрыть'],
  ['<button>Принять</button><button>Настроить</button>', null],
])('closes a window in the way by the button that agrees to least: %s', async (buttons, least) => {
  // The window fills the whole screen, so it lies over the middle of the button wherever that is
  // laid out.
  show(`<button id="buy">Купить</button>
    <div aria-label="Куки" style="position: fixed; inset: 0; background: white">${buttons}</div>`);
  const { steps, lines, error } = await resolve(click('#buy'));
  if (least) {
    expect(lines[0]).toBe(`✕ закрыто постороннее окно «Куки» кнопкой «${least}»`);
    // One step was given and two come back: the click that closes the window, with a mark ending
    // in `x`, and then the wanted click, ending in `r`.
    expect(steps.map(({ target }) => target)).toEqual([
      { pax: expect.stringMatching(/^t\d+x$/) },
      { pax: expect.stringMatching(/^t\d+r$/) },
    ]);
  } else expect(error?.why).toContain('кнопки закрыть/отклонить нет, спроси человека');
});

const BAR = 'position: fixed; left: 0; right: 0; height: 60px; background: white';

// The last value is how far the button's top is from the top of the screen. Both 20 and
// `innerHeight - 40` put it under a bar 60 pixels high.
test.each([
  ['a menu', `<div style="${BAR}; top: 0"><button>Закрыть</button></div>`, 20],
  ['the buttons of a form', `<div style="${BAR}; bottom: 0"><button>Закрыть</button></div>`, innerHeight - 40],
])('leaves alone what only takes the edge of the screen: %s', async (_, bar, top) => {
  show(`<div style="height: 2000px"></div><button id="buy">Купить</button><div style="height: 2000px"></div>${bar}`);
  // The position in the document less `top` is how far to scroll; `instant` has the button in
  // place before the step is resolved.
  scrollTo({ top: document.querySelector('#buy')!.getBoundingClientRect().top + scrollY - top, behavior: 'instant' });
  expect((await resolve(click('#buy'))).lines).toEqual([expect.stringMatching(/^клик b\d+ «Купить»$/)]);
  // Where nothing scrolls, it is in the way.
  for (const space of document.querySelectorAll('div[style^="height"]')) space.remove();
  // Without the tall blocks the button would move, so it is pinned to the same height under the
  // bar.
  document.querySelector<HTMLElement>('#buy')!.style.cssText = `position: absolute; top: ${top}px`;
  expect((await resolve(click('#buy'))).lines[0]).toContain('✕ закрыто постороннее окно');
});

test('numbers fields and finds what may be pressed without a role', async () => {
  show(`<input data-pax="a1"><iframe srcdoc="<input data-pax='a2'><input data-pax='a3'>"></iframe>
    <style>.card { cursor: pointer }</style><div class="card"><b>Карточка</b></div><a href="/"><b>Ссылка</b></a>`);
  // The frame loads its `srcdoc` later, so its two fields have to be awaited before they can be
  // numbered.
  await expect.poll(() => document.querySelector('iframe')!.contentDocument!.querySelectorAll('input').length).toBe(2);
  // Each entry lists keys for one field: `a9` is nowhere, so `a1` stands for the first. Nothing
  // has `a8`, which gives null, the fourth distinct value.
  const numbers = await ask('fieldIds', { keys: [['a9', 'a1'], ['a2'], ['a3'], ['a8']] });
  expect(new Set(numbers).size).toBe(4);
  expect(numbers.at(-1)).toBeNull();
  expect(await ask('fieldCands', {})).toMatchObject({ cands: 3 });
  document.body.insertAdjacentHTML('beforeend', '<a class="bare">Без адреса</a>');
  // The card and the link without an address count; the link with an `href` does not.
  expect(await ask('pcands', {})).toBe(2);
  for (const found of document.querySelectorAll('.card, .bare')) found.setAttribute('data-pcand', 'y');
  expect(await ask('pcands', {})).toBe(0);
  expect(await ask('look', {})).toMatch(/\[b\d+ Карточка \(без роли\)\]/);
});

test('begins to number anew when a site changes pages without loading, but not where it notes something in the address', async () => {
  const { href } = location;
  // A new history entry and a new path each begin a new document key, while replacing only the
  // query, as with `?note`, keeps it.
  for (const goOn of [() => history.pushState(null, '', '?next'), () => history.replaceState(null, '', '/next')]) {
    show('<button>Купить</button>');
    const [number] = /b\d+/.exec(await ask('look', {})) ?? [];
    const before = await ask('docKey', {});
    history.replaceState(null, '', '?note');
    expect((await ask('docKey', {})).doc).toBe(before.doc);
    expect((await resolve(click(number))).error).toBeNull();
    goOn();
    expect((await ask('docKey', {})).doc).not.toBe(before.doc);
    expect((await resolve(click(number))).error?.why).toBe(`клик: номера ${number} нет на этой странице`);
  }
  // Puts the address back for the tests that share this page.
  history.replaceState(null, '', href);
});
