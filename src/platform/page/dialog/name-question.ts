/*
 * Asks for a name in a layer and settles a promise with the trimmed text, or with null. Both
 * buttons and both keys end in `answer`, which closes the layer before the caller goes on.
 */
import type { Look } from '../../drawing/look.ts';
import { openLayer } from '../layer.ts';
import styles from './dialog.css?inline';
import { element } from './element.ts';

interface NameQuestion {
  readonly label: string;
  readonly accept: string;
  readonly cancel: string;
}

/** Null when the person gives no name. */
export function askForName({ label, accept, cancel }: NameQuestion, look: Look): Promise<string | null> {
  return new Promise((settle) => {
    const answer = (name: string | null) => {
      layer.close();
      settle(name);
    };
    const field = element('input', { type: 'text', spellcheck: false, autocomplete: 'off' });
    // Blanks alone trim to an empty string and become null, so accepting an empty field counts as
    // giving no name.
    const take = () => answer(field.value.trim() || null);
    const layer = openLayer({
      look,
      styles,
      onKey: ({ key }) => {
        if (key === 'Escape') answer(null);
        // Only in the field: on the focused cancel button Enter has to remain the browser's click,
        // not accept the name.
        if (key === 'Enter' && layer.root.activeElement === field) take();
      },
    });
    layer.surface.append(
      element('div', { className: 'question card' }, [
        element('label', {}, [label, field]),
        element('footer', {}, [
          element('button', { textContent: cancel, onclick: () => answer(null) }),
          element('button', { textContent: accept, className: 'main', onclick: take }),
        ]),
      ]),
    );
    field.focus();
  });
}
