import type { Suggestion } from '../../../page-scripts/commands/form-commands.ts';
import { bestNamed } from '../../../shared/best-named.ts';
import { cutText } from '../../../shared/cut-text.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { type DescribedItem, markOf } from '../reading/accessible-items.ts';
import type { FormField } from '../reading/form-fields.ts';
import { readItems } from '../reading/page-fields.ts';
import type { ActedPage } from './acted-page.ts';
import { bestOption, showsValue } from './field-values.ts';
import { FieldRefused, reread, useElement } from './use-element.ts';

const WINDOWS = ':is([role="dialog"], [role="alertdialog"], dialog[open])';
const OPTIONS = ':is([role="option"], [role^="menuitem"])';
const CONTROLS = ':is(button, input, textarea, select, [role])';
const MOST_NAMED = 3;
const NAME_CHARS = 80;
const DATE = /^\s*\d{1,4}([./-])\d{1,2}\1\d{1,4}\s*$/;
const TEXT_BOX = /^(?:textbox|searchbox|combobox)$/;

type SingleField = Extract<FormField, { readonly item: DescribedItem }>;

/** What a field has opened: lists and windows appear anywhere in a page. */
export interface Opened {
  readonly all: ReadonlySet<number>;
  /** What lists without roles offer. */
  readonly drawn: readonly Suggestion[];
  /** The last window. */
  readonly dialog: DescribedItem | undefined;
  readonly options: readonly DescribedItem[];
}

/** What is open now, without what was `before`. */
export async function readOpened(link: PageLink, before?: Opened, field?: SingleField): Promise<Opened> {
  const drawn = field ? await link.bridge('suggestions', { pax: markOf(field.item.element) }) : [];
  const items = await readItems(link, `${WINDOWS}, ${OPTIONS}`);
  const opened = items.filter(({ element }) => !before?.all.has(element));
  const isWindow = ({ role }: DescribedItem) => role.includes('dialog');
  return {
    all: new Set(items.map(({ element }) => element)),
    drawn: drawn.filter(({ text }) => !before?.drawn.some((known) => known.text === text)),
    dialog: opened.findLast(isWindow),
    options: opened.filter((item) => !isWindow(item)),
  };
}

export const isTyped = ({ kind }: SingleField) => kind === 'text' || kind === 'combo';

/** Picks the value where typing or pressing has opened a choice; gives what the list calls it, where it may call it otherwise. */
export async function chooseFromOpened(
  page: ActedPage,
  field: SingleField,
  value: string,
  before: Opened,
): Promise<string | null> {
  const { link, hands } = page;
  const { item } = field;
  const wasTyped = isTyped(field);
  const { dialog, options, drawn } = await readOpened(link, before, field);
  const close = async (why: string): Promise<never> => {
    await hands.press('Escape');
    throw new FieldRefused(why);
  };

  if (dialog && !wasTyped) {
    if (!(await chooseInWindow(page, dialog, value, item))) await close(`окно «${dialog.name}» не понял`);
    return null;
  }
  const pick = async (mark: string, name: string) => {
    await useElement(page, mark, { primitive: 'click' });
    return name;
  };
  const offered = dialog ? await within(link, dialog) : options;
  const option = bestOption(offered, value);
  if (option) return pick(markOf(option.element), option.name || option.page.text);
  if (dialog) {
    await closeSuggestions(page, item, value, dialog);
    return null;
  }
  // Whoever empties a field wants none of them.
  if (wasTyped && value === '') return null;
  // Those of a search box lead away.
  const listed = options.length > 0 || field.isSearch ? [] : drawn;
  const entry = bestNamed(listed, ({ text }) => text, value);
  if (entry) return pick(entry.pax, entry.text);
  const names = [...options.map(({ name, page: { text } }) => name || text), ...listed.map(({ text }) => text)];
  if (wasTyped && DATE.test(value)) {
    // What has opened is a calendar, and many take the text only when the field is left.
    await link.bridge('blur', {});
    await link.bridge('settle', {});
    return null;
  }
  if (wasTyped && names.length > 0) {
    const some = names.slice(0, MOST_NAMED).map((name) => `«${cutText(name, NAME_CHARS)}»`);
    throw new FieldRefused(`текст стоит, но из списка ничего не выбрано: ${some.join(', ')}`);
  }
  if (wasTyped && !item.expanded && !item.popup) return null;

  const mark = markOf(item.element);
  const near = await link.bridge('nearOption', { pax: mark, val: value });
  if (near) return pick(near.pax, value);
  if (wasTyped) return null;
  return close(names.length > 0 ? `в списке нет «${value}»` : 'не открылся выбор');
}

/** Those that a person could use there, its text boxes first. */
async function within(link: PageLink, { element }: DescribedItem): Promise<readonly DescribedItem[]> {
  const items = await readItems(link, `[data-pax="${markOf(element)}"] ${CONTROLS}`);
  return items.filter((item) => !item.role.includes('dialog'));
}

/** Types the value where the window has a place for it, presses what bears its name, and then the main button. */
async function chooseInWindow(
  page: ActedPage,
  dialog: DescribedItem,
  value: string,
  field: DescribedItem,
): Promise<boolean> {
  const { link, hands } = page;
  const isThere = async () => (await reread(link, [dialog])).length > 0;
  const box = (await within(link, dialog)).find(({ role, readonly }) => TEXT_BOX.test(role) && readonly !== 'true');
  if (box) {
    const params = { text: value, clear: box.value !== '' };
    await useElement(page, markOf(box.element), { primitive: 'type', params });
  }
  const offered = (await within(link, dialog)).filter(({ element }) => element !== box?.element);
  const pick = bestOption(offered, value);
  if (!pick) return false;
  await useElement(page, markOf(pick.element), { primitive: 'click' });
  if (!(await isThere())) return true;
  if (await link.bridge('shownNear', { pax: markOf(field.element), val: value })) {
    await hands.press('Escape');
    return true;
  }
  const button = await link.bridge('primaryButton', {
    pax: markOf(dialog.element),
    exclude: markOf(pick.element),
  });
  if (button) await useElement(page, button.pax, { primitive: 'click' });
  return !(await isThere());
}

/** Closes what typing has opened, and types again where closing has taken the text along. */
async function closeSuggestions(page: ActedPage, field: DescribedItem, value: string, popup: DescribedItem) {
  const { link, hands } = page;
  await link.bridge('blur', {});
  await link.bridge('settle', {});
  if ((await reread(link, [popup])).length > 0) await hands.press('Escape');
  const [now] = await reread(link, [field]);
  const held = now?.value || now?.page.value || '';
  if (!now || showsValue(held, value)) return;
  const params = { text: value, clear: held !== '', instantOver: 0 };
  await useElement(page, markOf(field.element), { primitive: 'type', params });
  await link.bridge('blur', {});
}
