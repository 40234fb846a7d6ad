/*
 * Finds the menu a button controls, or else the last visible menu-like element in document order,
 * and writes its visible entries as bracketed references with their names. The same search serves
 * as the fallback for telling whether a menu is open when the button itself gives no clear answer.
 */
import type { AnswerOf, ArgumentsOf } from '../commands/page-commands.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { riskNote } from './command-bars.ts';
import { kindOf } from './element-kinds.ts';
import { nameOf } from './element-names.ts';
import { elementOf, refOf } from './element-numbers.ts';
import { lookAnew } from './page-sight.ts';
import { isVisible } from './shown-elements.ts';

const MENUS = '[role="menu"], [role="listbox"], [role="dialog"], dialog[open]';
const ITEMS = '[role="menuitem"], [role="menuitemcheckbox"], [role="menuitemradio"], [role="option"], button, a[href]';

type MenuRequest = ArgumentsOf<'menuItems'>;

/** What the menu of a button offers; without one, the menu that was opened last. */
export function listMenu({ ref }: MenuRequest): AnswerOf<'menuItems'> {
  lookAnew();
  const controlled = document.getElementById(openerOf(ref)?.getAttribute('aria-controls') ?? '');
  const menu =
    controlled && isVisible(controlled)
      ? controlled
      : Array.from(document.querySelectorAll(MENUS)).findLast((each) => isVisible(each) && !isInOwnLayer(each));
  if (!menu) return { open: false, items: [] };
  const items = Array.from(menu.querySelectorAll(ITEMS)).filter(isVisible);
  return {
    open: true,
    items: items.map((item) => {
      const name = nameOf(item);
      return `[${refOf(item, kindOf(item) === 'l' ? 'l' : 'b')} ${name}${riskNote(name)}]`;
    }),
  };
}

export function isMenuOpen(request: MenuRequest): boolean {
  const expanded = openerOf(request.ref)?.getAttribute('aria-expanded');
  // Undefined means that no button was found, and the answer is false. Null means a button without
  // aria-expanded; then, as with values other than true and false, listMenu decides by what is on
  // the page.
  return expanded !== undefined && (expanded === 'true' || (expanded !== 'false' && listMenu(request).open));
}

function openerOf(ref: string | undefined): Element | undefined {
  const opener = ref && elementOf(ref);
  return typeof opener === 'object' ? opener : undefined;
}
