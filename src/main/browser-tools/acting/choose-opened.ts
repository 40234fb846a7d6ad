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
const TEXT_BOX = /^(?:textbox|searchbox|combobox)$/;

type SingleField = Extract<FormField, { readonly item: DescribedItem }>;

/** What a field has opened: lists and windows appear anywhere in a page. */
export interface Opened {
  readonly all: ReadonlySet<number>;
  /** The last window. */
  readonly dialog: DescribedItem | undefined;
  readonly options: readonly DescribedItem[];
}

/** What is open now, without what was `before`. */
export async function readOpened(link: PageLink, before?: Opened): Promise<Opened> {
  const items = await readItems(link, `${WINDOWS}, ${OPTIONS}`);
  const opened = items.filter(({ element }) => !before?.all.has(element));
  const isWindow = ({ role }: DescribedItem) => role.includes('dialog');
  return {
    all: new Set(items.map(({ element }) => element)),
    dialog: opened.findLast(isWindow),
    options: opened.filter((item) => !isWindow(item)),
  };
}

/** Picks the value where typing or pressing has opened a choice. */
export async function chooseFromOpened(
  page: ActedPage,
  field: SingleField,
  value: string,
  before: Opened,
): Promise<void> {
  const { link, hands } = page;
  const { kind, item } = field;
  const isTyped = kind === 'text' || kind === 'combo';
  const { dialog, options } = await readOpened(link, before);
  const close = async (why: string) => {
    await hands.press('Escape');
    throw new FieldRefused(why);
  };

  if (dialog && !isTyped) {
    if (!(await chooseInWindow(page, dialog, value, item))) await close(`окно «${dialog.name}» не понял`);
    return;
  }
  const offered = dialog ? await within(link, dialog) : options;
  const option = bestOption(offered, value);
  if (option) return useElement(page, markOf(option.element), { primitive: 'click' });
  if (dialog) return closeSuggestions(page, item, value, dialog);
  if (isTyped && !item.expanded && !item.popup) return;

  const mark = markOf(item.element);
  const near = await link.bridge('nearOption', { pax: mark, val: value });
  if (near) return useElement(page, near.pax, { primitive: 'click' });
  if (isTyped) return;
  await close(options.length > 0 ? `в списке нет «${value}»` : 'не открылся выбор');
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
