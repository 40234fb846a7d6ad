import { styleOf } from '../seeing/seen-element.ts';
import { shownText } from './element-names.ts';
import { isLaidOut } from './table-rows.ts';

/** Longer ones are texts of their own: the clauses of a contract, the articles of a feed. */
const ITEM_CHARS = 160;

interface ReadList {
  readonly items: readonly string[];
  readonly isShort: boolean;
}

/** The lists of a page while it is read. */
export class ReadLists {
  readonly #read = new Map<Element, ReadList>();
  readonly #numbers = new Map<Element, ReadonlyMap<Element, number>>();
  readonly #signed = new Set<Element>();

  itemsOf(list: Element): readonly string[] {
    return this.#listOf(list).items;
  }

  /** The outermost list around an element that has short items only. */
  shortAround(element: Element | null): Element | null {
    let short: Element | null = null;
    for (let item = element?.closest('li'); item; item = item.parentElement?.closest('li')) {
      const list = item.parentElement;
      if (!list?.matches('ul, ol') || !this.#listOf(list).isShort) break;
      short = list;
    }
    return short;
  }

  #listOf(list: Element): ReadList {
    const known = this.#read.get(list);
    if (known) return known;
    const items = Array.from(list.children)
      .filter((child) => child.localName === 'li' && isLaidOut(child))
      .map(shownText);
    const read = { items, isShort: items.every(({ length }) => length <= ITEM_CHARS) };
    this.#read.set(list, read);
    return read;
  }

  /** What is drawn before the first text of an item; empty before all others. */
  signBefore(text: Element): string {
    const item = text.closest('li');
    const list = item?.parentElement;
    if (!item || !list?.matches('ul, ol') || this.#signed.has(item)) return '';
    this.#signed.add(item);
    if (list.localName !== 'ol' || styleOf(item).listStyleType !== 'decimal') return '• ';
    return `${this.#numbersIn(list as HTMLOListElement).get(item)}. `;
  }

  #numbersIn(list: HTMLOListElement): ReadonlyMap<Element, number> {
    const known = this.#numbers.get(list);
    if (known) return known;
    const items = Array.from(list.querySelectorAll<HTMLLIElement>(':scope > li')).filter((item) =>
      item.checkVisibility(),
    );
    let next = list.reversed && !list.hasAttribute('start') ? items.length : list.start;
    const numbers = new Map<Element, number>();
    for (const item of items) {
      const number = item.hasAttribute('value') ? item.value : next;
      numbers.set(item, number);
      next = number + (list.reversed ? -1 : 1);
    }
    this.#numbers.set(list, numbers);
    return numbers;
  }
}
