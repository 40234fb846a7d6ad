/*
 * Draws the way to a folder as a row of buttons and remembers its steps, so that going up can
 * start from the same list.
 */
import type { ShownFolder } from '../../drawing/file-browser.ts';
import { element } from './element.ts';

/** The way from the root to the shown folder, each step a button. */
export function createFolderTrail(go: (folder: string) => void) {
  const trail = element('nav');
  let steps: ShownFolder['trail'] = [];
  return {
    element: trail,
    show(shown: ShownFolder['trail']) {
      steps = shown;
      const drawStep = ({ name, path }: (typeof steps)[number]) =>
        element('button', { className: 'step', textContent: name, onclick: () => go(path) });
      trail.replaceChildren(...steps.map(drawStep));
      // The deepest folder stands last and would be cut off first in a long trail.
      trail.scrollLeft = trail.scrollWidth;
    },
    goUp() {
      // With one step or none this is undefined, so at the root nothing happens.
      const parent = steps.at(-2);
      if (parent) go(parent.path);
    },
  };
}
