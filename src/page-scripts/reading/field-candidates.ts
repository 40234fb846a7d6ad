import type { ReadingCommands } from '../commands/reading-commands.ts';
import { elementsByMark, markedElements } from '../forms/marks.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { isEditable } from './element-kinds.ts';
import { refOf } from './element-numbers.ts';
import { isDrawnOtherwise, isVisible } from './shown-elements.ts';

const FIELDS = [
  'input:not([type="hidden" i], [type="submit" i], [type="button" i], [type="reset" i], [type="image" i])',
  'select, textarea, [contenteditable=""], [contenteditable="true" i]',
  ...'textbox combobox searchbox checkbox radio switch slider spinbutton listbox'
    .split(' ')
    .map((role) => `[role="${role}"]`),
  ':is(button, [role="button"]):is([aria-haspopup], [aria-pressed])',
].join();

const MOST = 300;

/** Marks what may be a field, so that the browser is asked about these alone and not about the whole page. */
export function markFieldCandidates(): ReadingCommands['fieldCands']['answer'] {
  for (const marked of markedElements('[data-pfc]')) marked.removeAttribute('data-pfc');
  let cands = 0;
  for (const element of markedElements(FIELDS)) {
    if (cands >= MOST) break;
    if (isInOwnLayer(element) || (isEditable(element) && isEditable(element.parentElement))) continue;
    if (!isVisible(element) && !isDrawnOtherwise(element)) continue;
    element.setAttribute('data-pfc', '1');
    cands += 1;
  }
  return { nodes: document.getElementsByTagName('*').length, cands };
}

/** Numbers fields that the main process knows by the marks of their elements. */
export function numberFields({ keys }: ReadingCommands['fieldIds']['arguments']): (string | null)[] {
  const elements = elementsByMark();
  return keys.map((marks) => {
    const element = marks.map((mark) => elements.get(mark)).find((found) => found !== undefined);
    return element ? refOf(element, 'f') : null;
  });
}
