/*
 * Shows a message with its buttons in a layer and returns a handle whose promise settles with the
 * chosen button and the state of the checkbox. Clicks, keys and a cancel from outside all end in
 * `choose`, which closes the layer before it settles the promise. A button is known throughout by
 * its index in the given list: as the default, for cancelling and in the answer.
 */
import type { DrawnMessageBox, MessageBoxAnswer, OpenMessageBox } from '../../drawing/drawn-message-box.ts';
import type { Look } from '../../drawing/window-look.ts';
import { openLayer } from '../layer.ts';
import styles from './dialog.css?inline';
import { element } from './element.ts';

const SIGNS: Record<DrawnMessageBox['kind'], string> = { info: 'i', question: '?', warning: '!', error: '!' };

/** `alone`: in a window of its own, which it fills. */
export function openMessageBox(box: DrawnMessageBox, look: Look, alone: boolean): OpenMessageBox {
  let settle = (_answer: MessageBoxAnswer) => {};
  const answer = new Promise<MessageBoxAnswer>((take) => {
    // A promise runs its executor at once, so the placeholder is replaced before any button
    // exists.
    settle = take;
  });
  const choose = (button: number) => {
    close();
    // The checkbox exists even when the box shows none; the answer then says false.
    settle({ button, checked: checkbox.checked });
  };

  const checkbox = element('input', { type: 'checkbox' });
  const buttons = box.buttons.map((label, index) =>
    element('button', {
      textContent: label,
      className: index === box.defaultButton ? 'main' : '',
      onclick: () => choose(index),
    }),
  );
  const { root, surface, close } = openLayer({
    look,
    styles,
    unexpected: box.unexpected,
    onKey({ key }) {
      const focused = buttons.indexOf(root.activeElement as HTMLButtonElement);
      if (key === 'Escape') choose(box.cancelButton);
      else if (key === 'Enter' && focused === -1) choose(box.defaultButton);
      else if (key === 'ArrowRight') buttons[(focused + 1) % buttons.length]?.focus();
      else if (key === 'ArrowLeft') buttons.at(focused - 1)?.focus();
    },
  });
  if (alone) surface.className = 'alone';

  const card = element('div', { className: 'message card', role: 'alertdialog' }, [
    element('span', { className: `sign ${box.kind}`, textContent: SIGNS[box.kind], ariaHidden: 'true' }),
    element('div', { className: 'words' }, [
      element('h1', { id: 'message', textContent: box.message }),
      ...(box.detail ? [element('p', { id: 'detail', textContent: box.detail })] : []),
      ...(box.checkbox ? [element('label', {}, [checkbox, box.checkbox])] : []),
    ]),
    element('footer', {}, buttons),
  ]);
  card.setAttribute('aria-labelledby', 'message');
  card.setAttribute('aria-describedby', 'detail');
  surface.append(card);
  buttons[box.defaultButton]?.focus();
  return { answer: () => answer, cancel: () => choose(box.cancelButton) };
}
