/*
 * Explains in one line of text why an element can't be seen: it finds the hidden ancestor or the
 * element itself that is the root of the hiding, then the control that toggles that root.
 */
import { nameOf } from './element-names.ts';
import { toggleOf } from './hidden-blocks.ts';
import { lookAnew } from './page-sight.ts';
import { hiddenRootOf } from './shown-elements.ts';

/** What hides an element, and what would open it. */
export function whyHidden({ selector }: { readonly selector: string }): string {
  // Has to come before the lookups below, so that they judge the page as it is now.
  lookAnew();
  const element = document.querySelector(selector);
  if (!element) return `нет ${selector}`;
  const root = hiddenRootOf(element);
  if (!root) return 'виден';
  const toggle = toggleOf(root);
  // A root without an id is named by its tag and first class: a div with the classes "panel wide"
  // becomes "div.panel", and one with no class "div.".
  const place = root.id ? `#${root.id}` : `${root.localName}.${root.classList.item(0) ?? ''}`;
  const control = toggle
    ? `${toggle.id ? `#${toggle.id}` : toggle.tagName.toUpperCase()} «${nameOf(toggle, true)}»`
    : 'нет';
  return `скрыт корень: ${place} · кнопка: ${control}`;
}
