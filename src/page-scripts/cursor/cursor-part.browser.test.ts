/*
 * Plays cursor steps in a real browser page and checks three traces of them: the state of the
 * elements, the messages that the page posts, and the outcome or error that comes back. The tests
 * share one runtime, one document and one growing list of messages, so each starts from a reset.
 * Steps work through page events until `act.begin`; after it they also post requests for real
 * input. A hand-over stays pending until the person presses or takes back, the button goes, or
 * another step withdraws it, which is why many tests hold its promise and watch the messages
 * meanwhile.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { CursorStep } from '../../shared/cursor-step.ts';
import { actPart } from '../acting/act-part.ts';
import { formPart } from '../forms/form-part.ts';
import { seePart } from '../reading/see-part.ts';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { cursorPart } from './cursor-part.ts';

const { ask, messages } = startTestRuntime(cursorPart, formPart, seePart, actPart);
/**
 * Resolves to one outcome a step, in the order of the steps, or rejects with the message of a step
 * that failed.
 */
const run = (...steps: CursorStep[]) => ask('run', { steps, stop: false });
/**
 * The type is asserted, not checked: text areas and selects pass as inputs here because only
 * `value` and the like are read. A selector without a match gives null, which shows at the first
 * property read, and `vi.waitFor` then simply tries again.
 */
const pick = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector<Found>(selector)!;
/**
 * Drops the ids, which go by the number of requests made, so that a test can compare the input
 * alone.
 */
const native = () =>
  messages.filter((message) => message.kind === 'native').map(({ kind: _kind, id: _id, ...input }) => input);
/** What the person is told of it comes a moment later. */
async function takeBack() {
  // An "undoing" note goes out before the final "undo" one. Only the latter has the count `n` and
  // the names in `left`, so the helper waits until it is the last message.
  await ask('resolve', { result: 'undo' });
  await vi.waitFor(() => expect(messages.at(-1)).toMatchObject({ state: 'undo' }));
  return messages.at(-1);
}

beforeEach(async () => {
  // The runtime outlives each test, so a hand-over still open, the mode for real input and a
  // visible cursor would all carry over. They are ended before the body is emptied.
  await ask('stop', {});
  await ask('act.end', {});
  await ask('spirit.visible', { on: false });
  document.body.innerHTML = '';
  // Emptied in place, because `native`, `takeBack` and the tests all hold this same array. It
  // comes last so that notes caused by the reset above don't count for the next test.
  messages.length = 0;
});

test('fills a form by the events of the page, and gives back what the person has not corrected', async () => {
  document.body.innerHTML = `
    <input id="name" value="Анна"><input id="day" type="date" value="2026-01-02"><textarea id="note">Да</textarea>
    <select id="city"><option>Тула<option selected>Тверь</select><input id="size" type="range" max="10" step="3" value="0">
    <div id="rich" contenteditable><b>Было</b></div><input data-pax="a1" type="password"><button>Отправить</button>`;
  const pressed = vi.fn();
  pick('button').addEventListener('click', pressed);
  // Without `clear` the text goes after what is there: "Да" becomes "Да\nнет". The option is found
  // by a part of its name in any case, "тул" for "Тула". "max" ends at 9, since steps of 3 from 0
  // can't reach 10.
  await run(
    { primitive: 'type', target: '#name', params: { text: 'Иван 👋', clear: true } },
    { primitive: 'type', target: '#day', params: { text: '2027-03-04' } },
    { primitive: 'type', target: '#note', params: { text: '\nнет', instantOver: 0 } },
    { primitive: 'choose', target: '#city', params: { option: 'тул' } },
    { primitive: 'slide', target: '#size', params: { value: 'max' } },
    { primitive: 'type', target: '#rich', params: { text: 'Стало', clear: true } },
  );
  const values = () => ['#name', '#day', '#note', '#city', '#size'].map((field) => pick(field).value);
  expect([...values(), pick('#rich').textContent]).toEqual(['Иван 👋', '2027-03-04', 'Да\nнет', 'Тула', '9', 'Стало']);

  await ask('markSkipped', { ids: ['a1'], why: 'Пароль' });
  // Not awaited here: the promise settles only when the hand-over is decided, far below.
  const decided = ask('push', { step: { primitive: 'handoff', target: { text: 'Отправить' } } });
  await vi.waitFor(async () =>
    expect((await ask('state', {}))?.plaque?.text).toContain('Нажать «Отправить» можете только вы.'),
  );
  pick('#name').focus();
  document.execCommand('insertText', false, ' и Анна');
  // Read back instead of written out, as the result depends on where focusing has put the caret.
  const corrected = pick('#name').value;
  // Whoever stops the agent there can still take back what it has typed.
  await ask('stop', {});
  await ask('resolve', { result: 'undo' });
  expect(await decided).toBe('undo');
  // The corrected name stays, and the other fields return to their first values.
  expect(values()).toEqual([corrected, '2026-01-02', 'Да', 'Тверь', '0']);
  expect(pick('#rich').innerHTML).toBe('<b>Было</b>');
  // Six fields were filled in and one of them was corrected since, so 5 are given back. The count
  // is 0 until the taking back is over.
  expect(messages.filter(({ kind }) => kind === 'handoff')).toEqual([
    { kind: 'handoff', state: 'open', name: 'Отправить', n: 0 },
    { kind: 'handoff', state: 'undoing', name: 'Отправить', n: 0 },
    { kind: 'handoff', state: 'undo', name: 'Отправить', n: 5 },
  ]);
  // The button that was handed over was not pressed on the way, and no mark is left on any element
  // of the page.
  expect([pressed.mock.calls.length, document.querySelectorAll('[data-spirit]').length]).toEqual([0, 0]);
});

test('gives back what the person has written between two hand-overs', async () => {
  document.body.innerHTML = '<textarea>Моя записка</textarea><button>Отправить</button>';
  const handOver = async (text: string) => {
    await run({ primitive: 'type', target: 'textarea', params: { text, clear: true } });
    // Awaiting this would block the test, since nobody decides the hand-over before the helper
    // returns.
    void ask('push', { step: { primitive: 'handoff', target: 'button' } });
    await vi.waitFor(() => expect(messages.at(-1)).toMatchObject({ state: 'open' }));
  };
  await handOver('Позвоните');
  pick('textarea').focus();
  document.execCommand('insertText', false, ' после шести');
  // This is what has to come back: the agent's first text with the person's addition, not "Моя
  // записка". What the person writes after one hand-over is the new state to return to for the
  // next.
  const written = pick('textarea').value;
  await handOver('Не звоните');
  await takeBack();
  expect(pick('textarea').value).toBe(written);
});

test('gives back what was ticked, also where the agent has chosen twice', async () => {
  document.body.innerHTML = `<form><input id="news" type="checkbox" checked>
    <label>Почтой <input type="radio" name="by" value="post" checked></label>
    <label id="courier">Курьером <input type="radio" name="by"></label><input id="own" type="radio" name="by">
    <button>Отправить</button></form>`;
  // Holds the value of the radio button that last told of a change. Those without a `value` report
  // "on", so "post" can only come from the first one being ticked again.
  let heard = '';
  pick('form').addEventListener('change', ({ target }) => {
    const { type, value } = target as HTMLInputElement;
    if (type === 'radio') heard = value;
  });
  const ticked = () => [...document.querySelectorAll('input')].map(({ checked }) => checked);
  // The second and third press both move the choice within the group "by", so the way back must
  // lead to the first button and not to the one between.
  await run(...['#news', '#courier', '#own'].map((target) => ({ primitive: 'click', target })));
  expect(ticked()).toEqual([false, false, false, true]);
  void ask('push', { step: { primitive: 'handoff', target: 'button' } });
  await vi.waitFor(() => expect(messages.at(-1)).toMatchObject({ state: 'open' }));
  // The checkbox is one and the whole radio group is the other, though two of its buttons were
  // pressed.
  expect(await takeBack()).toMatchObject({ n: 2 });
  expect([ticked(), heard]).toEqual([[true, true, false, false], 'post']);
});

test('names what stands as the agent left it after the person has taken the rest back', async () => {
  document.body.innerHTML = `<input id="name" value="Анна">
    <fieldset><legend>Доставка</legend><label><input type="radio" name="by">Почтой</label>
    <label><input type="radio" name="by">Курьером</label></fieldset>
    <div id="city" role="combobox" aria-label="Город" tabindex="0">Тула</div>
    <div role="listbox"><div role="option" id="tver">Тверь</div></div>
    <div id="news" role="switch" aria-checked="false" aria-label="Новости">○</div>
    <label>Пароль <input id="strict" data-pax="a2"></label><button>Отправить</button>`;
  // The site changes its combobox by itself when an option is pressed; the agent has written
  // nothing into it that could be put back.
  pick('#tver').onclick = () => (pick('#city').textContent = 'Тверь');
  // A second press turns the switch back, which is how its state can be restored: "false", "true",
  // then "false" again.
  pick('#news').onclick = () => (pick('#news').ariaChecked = String(pick('#news').ariaChecked !== 'true'));
  await run(
    { primitive: 'type', target: '#name', params: { text: 'Иван', clear: true } },
    ...['label', '#city', '#tver', '#news'].map((target) => ({ primitive: 'click', target })),
    { primitive: 'type', target: '#strict', params: { text: 'я' } },
  );
  // Added only after the agent has typed, so that typing works and the taking back fails: whatever
  // is written there, the field returns to "я".
  pick('#strict').addEventListener('input', () => (pick('#strict').value = 'я'));
  await ask('markSkipped', { ids: ['a2'], why: 'Не принял' });
  void ask('push', { step: { primitive: 'handoff', target: 'button' } });
  await vi.waitFor(() => expect(messages.at(-1)).toMatchObject({ state: 'open' }));
  expect([pick('#name').dataset.spirit, pick('#strict').dataset.spirit]).toEqual(['filled', 'skipped']);
  // The name and the switch are given back. Three remain: the radio group, where nothing was
  // ticked before, the combobox and the field that refuses. The group goes by its legend, the
  // others by their label.
  expect(await takeBack()).toMatchObject({ n: 2, left: ['Доставка', 'Город', 'Пароль'] });
  expect([pick('#name').value, pick('#news').ariaChecked]).toEqual(['Анна', 'false']);
  expect((await ask('state', {}))?.plaque?.text).toContain('«Доставка», «Город», «Пароль»');
});

test('a hand-over stays with its button when the site draws that anew, and ends when it has gone', async () => {
  const button = '<button>Удалить</button>';
  // Two buttons with the same name, so that the hand-over has to find its own one again by more
  // than the text.
  document.body.innerHTML = `<p>${button}</p><p id="own">${button}</p>`;
  const handOver = async () => {
    const decided = ask('push', { step: { primitive: 'handoff', target: '#own button' } });
    await vi.waitFor(() => expect(messages.at(-1)).toMatchObject({ state: 'open' }));
    return { decided };
  };
  const first = await handOver();
  pick('#own').innerHTML = '<i></i>';
  // For 300 ms there is no button at all. The hand-over has to outlast that gap instead of ending
  // at once.
  setTimeout(() => (pick('#own').innerHTML = button), 300);
  // While the button is missing `pick` gives null and the callback throws, which only makes it
  // retry. The mark then proves that the new element was taken up, since the old one has left the
  // document.
  await vi.waitFor(() => expect(pick('#own button').dataset.spirit).toBe('await'));
  // A changed name is told by another "open" note, and what is said beside the button follows.
  pick('#own button').textContent = 'Удалить 2';
  await vi.waitFor(() => expect(messages.at(-1)).toMatchObject({ state: 'open', name: 'Удалить 2' }));
  expect((await ask('state', {}))?.plaque?.text).toContain('«Удалить 2»');
  await userEvent.click(pick('#own button'));
  expect(await first.decided).toBe('ok');
  expect(messages).toContainEqual({ kind: 'handoff', state: 'ok', name: 'Удалить 2', n: 0 });
  pick('#own button').textContent = 'Удалить';

  const second = await handOver();
  // Here its surroundings go as well and nothing replaces them, so the hand-over ends without a
  // decision by the person.
  pick('#own').remove();
  expect(await second.decided).toBe('withdrawn');
  expect(messages.at(-1)).toMatchObject({ kind: 'handoff', state: 'withdrawn' });
  expect(document.querySelector('[data-spirit]')).toBeNull();

  document.body.innerHTML = '<label>Уведомления <input type="checkbox" role="switch"></label>';
  void ask('push', { step: { primitive: 'handoff', target: 'input' } });
  await vi.waitFor(() => expect(messages.at(-1)).toMatchObject({ state: 'open', name: 'Уведомления' }));
});

test('marks a button that waits for the person also in a frame', async () => {
  document.body.innerHTML = '<iframe srcdoc="<button>Отправить</button>"></iframe>';
  const frame = pick<HTMLIFrameElement>('iframe');
  // A `srcdoc` loads after the markup is set, so the button isn't there at once.
  await vi.waitFor(() => expect(frame.contentDocument?.querySelector('button')).toBeTruthy());
  const button = frame.contentDocument!.querySelector('button')!;
  void ask('push', { step: { primitive: 'handoff', target: { text: 'Отправить' } } });
  await vi.waitFor(() => expect(button.dataset.spirit).toBe('await'));
  // The style of the mark has to reach the frame's own document, as styles of the outer page don't
  // apply there.
  expect(frame.contentWindow!.getComputedStyle(button).boxShadow).not.toBe('none');
});

test('what is said beside a button lies over a modal dialog, within reach, and covers no field that was filled in', async () => {
  document.body.innerHTML = `<dialog style="width: 300px; height: 200px"><button>Оплатить</button></dialog>
    <div style="position: absolute; left: 500px; top: 300px"><button id="send">Отправить</button>
    <textarea style="position: absolute; left: 120px; top: -60px; width: 500px; height: 150px"></textarea>
    <a href="#" style="position: absolute; left: -50px; top: -60px">Справка</a>
    <a href="#" style="position: absolute; left: -50px; top: 60px">Справка</a>
    <a href="#" style="position: absolute; left: -50px; top: 0">Справка</a></div>`;
  // Until the plaque has been placed this gives the point 0, 0, so waiting for an `x` above 0
  // means waiting for a real place.
  const undo = async () => (await ask('state', {}))?.plaque?.undo ?? { x: 0, y: 0 };
  // The layer hangs on the document element, so emptying the body between tests leaves it in
  // place.
  const host = document.querySelector('orvanta-spirit');
  await ask('spirit.visible', { on: true });
  pick<HTMLDialogElement>('dialog').showModal();
  void ask('push', { step: { primitive: 'handoff', target: 'dialog button' } });
  await vi.waitFor(async () => expect((await undo()).x).toBeGreaterThan(0), 5000);
  const { x, y } = await undo();
  // What lies in a closed shadow root is reported as its host. Getting the host here means that
  // the way back can be pressed although a modal window makes the rest of the page inert.
  expect(document.elementFromPoint(x, y)).toBe(host);
  pick<HTMLDialogElement>('dialog').close();
  await vi.waitFor(() => expect(host?.parentElement).toBe(document.documentElement));

  await run({ primitive: 'type', target: 'textarea', params: { text: 'Да' } });
  void ask('push', { step: { primitive: 'handoff', target: '#send' } });
  await vi.waitFor(async () => expect((await ask('state', {}))?.plaque?.text).toContain('Отправить'), 5000);
  const place = await undo();
  // `elementsFromPoint` also lists what lies beneath, so this fails if the plaque merely covers
  // the text area.
  expect(document.elementsFromPoint(place.x, place.y)).not.toContain(pick('textarea'));
});

test('asks for real input while the agent acts, and never for a press on what lies above the target', async () => {
  document.body.innerHTML = `
    <input id="name" style="position: absolute; left: 100px; top: 100px; width: 200px; height: 40px">
    <button id="covered" style="position: absolute; left: 100px; top: 200px; width: 100px; height: 40px">Да</button>
    <div style="position: absolute; left: 50px; top: 190px; width: 300px; height: 80px"></div>`;
  const pressed = vi.fn();
  pick('#covered').addEventListener('click', pressed);
  await ask('act.begin', {});
  // The covered button is hidden by the last `div`. The last two steps have no target: one
  // selector matches nothing, the other isn't valid, and both count as missed without failing the
  // run.
  const outcomes = await run(
    { primitive: 'type', target: '#name', params: { text: 'я👋', clear: true } },
    { primitive: 'key', params: { key: 'ctrl+PgDn' } },
    { primitive: 'click', target: '#name' },
    { primitive: 'click', target: '#covered' },
    { primitive: 'click', target: '#missing' },
    { primitive: 'click', target: '###' },
  );
  expect(outcomes.slice(-2)).toEqual(['missed', 'missed']);
  // Typing presses into the field, selects all, deletes, then sends one request a character, with
  // the emoji whole. The later press goes to the middle, 204 and 123, as padding and border widen
  // the box beyond 200 by 40. No request names the covered button.
  expect(native()).toEqual([
    { op: 'click', x: 130, y: 120 },
    { op: 'key', key: 'a', mod: 2, commands: ['selectAll'] },
    { op: 'key', key: 'Backspace' },
    { op: 'char', text: 'я' },
    { op: 'char', text: '👋' },
    { op: 'key', key: 'PageDown', mod: 2 },
    { op: 'click', x: 204, y: 123 },
  ]);
  // The covered button was still pressed, by an event of the page instead of real input.
  expect(pressed).toHaveBeenCalledOnce();

  await ask('native.failed', { id: 7 });
  expect((await ask('state', {}))?.native).toBe(false);
});

test('presses a clear field itself, not its label, also where the choice is drawn over it', async () => {
  document.body.innerHTML = `
    <label for="way" style="position: absolute; left: 0; top: 0">Доставка</label>
    <div><span><input id="way" role="combobox" readonly
      style="position: absolute; left: 100px; top: 100px; width: 200px; height: 40px; padding: 0; border: 0; opacity: 0"></span>
      <b style="position: absolute; left: 100px; top: 100px; width: 200px; height: 40px">Курьером</b></div>`;
  await ask('act.begin', {});
  await run({ primitive: 'click', target: '#way' });
  // The middle of the field: 100 + 200 / 2 and 100 + 40 / 2. The label lies at the top left
  // corner, so a press on it would show other numbers.
  expect(native()).toEqual([{ op: 'click', x: 200, y: 120 }]);
});

test('tells of a step that did nothing or failed, when the others are over', async () => {
  document.body.innerHTML = '<input id="file" type="file"><input id="name"><select id="city"><option>Тула</select>';
  await ask('act.begin', {});
  const outcomes = await run(
    ...['type', 'choose', 'slide', 'hold', 'drag'].map((primitive) => ({
      ...{ primitive, target: '#gone', params: { text: 'я', to: '#city', ms: 0 } },
    })),
    { primitive: 'drag', target: '#city', params: { to: '#gone' } },
  );
  // The last drag has a start but no destination, and even it must not press the mouse down: no
  // request for real input goes out.
  expect([outcomes, native()]).toEqual([Array(6).fill('missed'), []]);

  await ask('act.end', {});
  const choice = run({ primitive: 'choose', target: '#city', params: { option: 'Псков' } });
  await expect(choice).rejects.toThrow('нет варианта «Псков»');
  const played = run(
    { primitive: 'type', target: '#file', params: { text: 'договор.pdf' } },
    { primitive: 'type', target: '#name', params: { text: 'Иван' } },
  );
  // The browser itself refuses text for a file field, and its message is passed on. It arrives
  // only after the later step has been played, which the next line checks.
  await expect(played).rejects.toThrow('filename');
  expect(pick('#name').value).toBe('Иван');
});

test('selects within a field, ends a slider where it was asked to, and takes its time where nobody looks', async () => {
  document.body.innerHTML = `<textarea>Чай и кофе</textarea><input type="range" max="5000000" step="1000">
    <select><option value="0">10+<option value="1">2 гостя<option value="2">1 гость</select>`;
  const told: string[] = [];
  pick('input').addEventListener('change', () => told.push(pick('input').value));
  const start = performance.now();
  // Spaces within the number are ignored. For "1" the option "1 гость" is meant, whose value is
  // "2": neither "10+", which merely begins alike, nor the option whose value is "1".
  await run(
    { primitive: 'slide', target: 'input', params: { value: '1 500 000' } },
    { primitive: 'choose', target: 'select', params: { option: '1' } },
    { primitive: 'select', target: 'textarea', params: { text: 'кофе' } },
    { primitive: 'wait', params: { sec: 0.3 } },
  );
  // The cursor is hidden, which shortens the playing of steps but not a wait that was asked for.
  // The limit is a little below 300 ms to allow for timers.
  expect(performance.now() - start).toBeGreaterThan(290);
  // One change event in all: the slider tells the page its end, not the places between.
  expect([told, pick('select').value]).toEqual([['1500000'], '2']);
  const { selectionStart, selectionEnd } = pick('textarea');
  // "Чай и " takes six characters, so "кофе" lies from 6 to 10.
  expect([selectionStart, selectionEnd]).toEqual([6, 10]);
  const slide = (target: string, value: string) => run({ primitive: 'slide', target, params: { value } });
  await expect(slide('input', '50%')).rejects.toThrow('ползунку нужно число');
  await expect(slide('textarea', '5')).rejects.toThrow('это не ползунок');
});

// In turn: a signature below "-- " stays; a quoted letter stays with the line that introduces it;
// with a quotation alone the text goes before it; a quotation with more text after it is part of
// the person's own writing and is replaced with the rest.
test.each([
  ['<div>Да</div><div>Нет</div><div>-- </div><div>Иван</div>', '<div>Завтра</div><div>-- </div><div>Иван</div>'],
  [
    'Да<br><br>5 мая Анна писала:<blockquote>Когда?</blockquote>',
    'Завтра<br><br>5 мая Анна писала:<blockquote>Когда?</blockquote>',
  ],
  ['<blockquote>Когда?</blockquote>', '<div>Завтра</div><blockquote>Когда?</blockquote>'],
  ['Он сказал <blockquote>Да</blockquote> и ушёл', 'Завтра'],
])('leaves the signature and the letter that is answered: %s', async (before, after) => {
  document.body.innerHTML = `<div contenteditable>${before}</div>`;
  await run({ primitive: 'type', target: '[contenteditable]', params: { text: 'Завтра', clear: true } });
  // Editing may keep the space after "--" as a non-breaking one, so both kinds count as equal.
  expect(pick('[contenteditable]').innerHTML.replaceAll('&nbsp;', ' ')).toBe(after);
});

test('presses in a frame within a frame what was told of there', async () => {
  const frame = '<iframe style="border: 3px solid; padding: 20px; height: 100px"></iframe>';
  document.body.innerHTML = frame;
  const outer = document.querySelector('iframe')!.contentDocument!;
  outer.body.innerHTML = frame;
  const inner = outer.querySelector('iframe')!.contentDocument!;
  inner.body.innerHTML = '<button style="position: absolute; left: 0; top: 0; width: 20px; height: 20px">Да</button>';
  // Takes the first button number out of the text that `look` answers; `targets` then turns it
  // into a mark that leads through both frames.
  const [number] = /b\d+/.exec(await ask('look', {})) ?? [];
  const { steps } = await ask('targets', { steps: [{ primitive: 'click', target: number }] });
  await ask('act.begin', {});
  expect(await run(...steps)).toEqual([undefined]);
  const { left, top } = document.querySelector('iframe')!.getBoundingClientRect();
  // Each frame adds 3 of border and 20 of padding, the outer body its margin, and the button 10 to
  // its middle. With a margin of 8 that makes 23 + 8 + 23 + 10 = 64, on both axes.
  const away = 23 + outer.body.getBoundingClientRect().left + 23 + 10;
  expect(native()).toEqual([{ op: 'click', x: left + away, y: top + away }]);
});

test('gives back what it was writing over when it is broken off', async () => {
  document.body.innerHTML = '<input value="Да"><textarea>Моя записка</textarea>';
  await run({ primitive: 'type', target: 'input', params: { text: 'Нет', clear: true } });
  // With the cursor in sight the typing takes time, so that `stop` can fall in the middle of a
  // word.
  await ask('spirit.visible', { on: true });
  const typed = run({ primitive: 'type', target: 'textarea', params: { text: 'Позвоните мне', clear: true } });
  await vi.waitFor(() => expect(pick('textarea').value).toMatch(/^Поз/), 5000);
  await ask('stop', {});
  await typed;
  // Only the text that was being written is undone; the step finished before keeps its result.
  expect([pick('input').value, pick('textarea').value]).toEqual(['Нет', 'Моя записка']);
});

test('lets go of the mouse and of a handed-over button when it is broken off', async () => {
  document.body.innerHTML = '<button>Отправить</button>';
  await ask('spirit.visible', { on: true });
  await ask('act.begin', {});
  const dragged = run({ primitive: 'drag', target: { x: 300, y: 300 }, params: { to: { x: 600, y: 300 } } });
  await vi.waitFor(() => expect(native().map(({ op }) => op)).toContain('move'), 5000);
  await ask('cancel', {});
  await dragged;
  // Breaking off in mid-drag still has to release the button, or the browser would go on as if it
  // were held.
  expect([native()[0]?.op, native().at(-1)?.op]).toEqual(['down', 'up']);

  await ask('spirit.visible', { on: false });
  const waiting = run({ primitive: 'handoff', target: 'button' });
  await vi.waitFor(() => expect(pick('button').dataset.spirit).toBe('await'));
  // Beside it stands the way back to what the person had written: a call that fails doesn't take that away.
  await ask('cancel', {});
  expect((await ask('state', {}))?.plaque).not.toBeNull();
  // Any further step ends the hand-over, even a wait of no time, and only then does `waiting`
  // settle.
  await run({ primitive: 'wait', params: { sec: 0 } });
  await waiting;
  expect(pick('button').dataset.spirit).toBeUndefined();

  // Another step takes a handed-over button back.
  const withdrawn = run({ primitive: 'handoff', target: 'button' });
  await vi.waitFor(() => expect(pick('button').dataset.spirit).toBe('await'));
  await run({ primitive: 'wait', params: { sec: 0 } });
  expect(await withdrawn).toEqual(['withdrawn']);
});

test('brings a far target into view, waits for one, and studies a page that loads on', async () => {
  document.body.innerHTML = '<div style="height: 3000px"></div><button>Дальше</button>';
  let loads = 0;
  // Answers the first two ends of scrolling only, each with 1500 pixels more.
  const more = () => {
    // Later than a page usually takes to rest.
    if (loads++ < 2)
      setTimeout(
        () => document.body.append(Object.assign(document.createElement('p'), { style: 'height: 1500px' })),
        800,
      );
  };
  document.addEventListener('scrollend', more);
  const waited = run({ primitive: 'waitFor', target: '#late' });
  setTimeout(() => document.body.append(Object.assign(document.createElement('i'), { id: 'late' })), 100);
  expect(await waited).toEqual(['found']);
  await run({ primitive: 'click', target: 'button' });
  const { top } = pick('button').getBoundingClientRect();
  expect([top > 0, top < innerHeight]).toEqual([true, true]);
  scrollTo({ top: 0, behavior: 'instant' });
  const [study] = await run({ primitive: 'study', params: { maxSec: 8 } });
  // The listener sits on the document, which emptying the body doesn't reset, so it would stay for
  // later tests.
  document.removeEventListener('scrollend', more);
  // The study must wait out the 800 ms both times before it takes the end for real; afterwards it
  // returns to where the page stood.
  expect(study).toMatchObject({ reachedEnd: true, loadedMore: 2, heightBefore: expect.any(Number) });
  expect(scrollY).toBe(0);
});

test('scrolls the box that the page shows its content in, and does not call a list read that drops what has left it', async () => {
  document.body.innerHTML = `<header style="height: 50px"></header>
    <main style="height: 500px; overflow: auto"><div style="height: 5000px; position: relative"></div></main>`;
  const box = pick('main');
  const draw = () => {
    // Only 10 of the 50 rows exist at a time. At a scroll of 700 they are 7 to 16; the cap of 40
    // keeps the last ones at 40 to 49.
    const first = Math.min(40, Math.floor(box.scrollTop / 100));
    const rows = Array.from({ length: 10 }, (_, index) => first + index);
    box.firstElementChild!.innerHTML = rows
      .map(
        (row) => `<p style="position: absolute; top: ${row * 100}px; width: 100%; height: 100px; margin: 0">${row}</p>`,
      )
      .join('');
  };
  draw();
  box.addEventListener('scroll', draw);
  const [, study] = await run(
    { primitive: 'scroll', params: { by: 700 } },
    { primitive: 'study', params: { maxSec: 8 } },
  );
  // 5000 pixels in a box of 500 make 10 screens. All were passed, yet the end doesn't count as
  // reached, because rows seen earlier are no longer in the page.
  expect(study).toMatchObject({ reachedEnd: false, screens: 10 });
  expect(box.scrollTop).toBe(700);
  // A target inside the box scrolls the box that holds it: 700 + 300.
  await run({ primitive: 'scroll', target: 'main p', params: { by: 300 } });
  expect(box.scrollTop).toBe(1000);
});

test('scrolls what it presses out from under a bar', async () => {
  document.body.innerHTML = `<div style="position: fixed; top: 0; left: 0; right: 0; height: 60px"></div>
    <div style="height: 900px"></div><button>Купить</button><div style="height: 2000px"></div>`;
  // Puts the button about 18 pixels below the upper edge, so within the window but beneath the bar
  // of 60.
  scrollTo({ top: 890, behavior: 'instant' });
  await ask('act.begin', {});
  await run({ primitive: 'click', target: 'button' });
  expect(pick('button').getBoundingClientRect().top).toBeGreaterThan(60);
  // Real input, as nothing covers it any more.
  expect(native()).toHaveLength(1);
});

test('crosses the edge of the page', async () => {
  await ask('spirit.visible', { on: true });
  expect(await ask('spirit-where', {})).toBeNull();
  // Without a cursor in the page there is nothing to leave, so the bad point doesn't matter yet;
  // once it is there, the same call fails.
  expect(await ask('spirit-leave', { x: Number.NaN, y: 0 })).toBeNull();
  expect(await ask('spirit-arrive', { x: 0, y: 300 })).toEqual({ x: expect.closeTo(0, 0), y: expect.closeTo(300, 0) });
  // Arriving answers with the point on the edge, but the cursor then goes on into the page.
  expect((await ask('spirit-where', {}))?.x).toBeGreaterThan(30);
  // It is already in the page, so a second arrival is refused with null.
  expect(await ask('spirit-arrive', { x: 0, y: 300 })).toBeNull();
  await expect(ask('spirit-leave', { x: Number.NaN, y: 0 })).rejects.toThrow('Spirit border needs a point');
  expect(await ask('spirit-leave', { x: 0, y: 300 })).toEqual({ x: expect.closeTo(0, 0), y: expect.closeTo(300, 0) });
  expect(await ask('spirit-where', {})).toBeNull();
});
