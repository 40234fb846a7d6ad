/*
 * Turns described accessibility items into the fields of a form, then words each field for the
 * page's scripts or for the model. Items are sorted into kinds first; checkboxes, radios and
 * toggles with the same key are gathered into one field, and the others stand alone. Labels and
 * places are worked out after the gathering, and the list is then sorted from top to bottom. Both
 * ways of writing a field take its state through the same risk check, so a secret value is hidden
 * in either.
 */
import type { PageField } from '../../../page-scripts/commands/reading-commands.ts';
import { scrubCards } from '../../../shared/card-numbers.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { type DescribedItem, HIDDEN, markOf } from './accessible-items.ts';

const MAX_SHOWN = 40;
const MAX_OPTIONS = 14;
/** The page tells no more of a list. */
const MAX_CHOICES = 15;

const TEXT_ROLES: ReadonlySet<string> = new Set([
  ...['textbox', 'searchbox', 'date', 'time', 'DateTime', 'InputTime', 'Date'],
]);
/**
 * The first names match as prefixes, so menuitemradio is covered too; dialog and alert match
 * anywhere, and the last names only as a whole.
 */
const NO_FIELD =
  /^(?:option|MenuListOption|ListBoxOption|menuitem)|dialog|alert|^(?:group|radiogroup|listbox|menu|tree)$/;
const PAGE_FRAME = /^(?:banner|navigation|contentinfo)$/;
/**
 * Has no flag for case, so the text tested must be in lower case already.
 */
const SECRET = /password|парол|one-time-code|смс|sms|otp|cvv|cvc|номер карты|cc-/;
const SEARCHES = /поиск|искать|найти|search|find/i;
const CAPTCHA = /captcha|капч/;

type SingleKind = 'text' | 'select' | 'combo' | 'popup' | 'slider';
type GroupKind = 'check' | 'radio' | 'toggle';

interface FieldPlace {
  readonly label: string;
  /** From the top of the page. */
  readonly y: number;
  /** The name of the dialog in which it stands. */
  readonly dialog: string | null;
  /** In what frames the page: its header, menu or footer. */
  readonly inPageFrame: boolean;
  readonly isSearch: boolean;
}

/** A field as people see it: radio buttons that belong together are one. */
export type FormField = FieldPlace &
  (
    | { readonly kind: SingleKind; readonly item: DescribedItem }
    | { readonly kind: GroupKind; readonly options: readonly DescribedItem[] }
  );

/** In the order of the page. */
export function formFields(items: readonly DescribedItem[]): readonly FormField[] {
  const groups = new Map<string, DescribedItem[]>();
  // Functions rather than fields, since a group's label depends on how many options it has in the
  // end.
  const fields: (() => FormField)[] = [];
  for (const item of items) {
    const kind = kindOf(item);
    if (kind === null) continue;
    if (!isGroupKind(kind)) {
      fields.push(() => ({ kind, item, ...placeOf(item, singleLabel(item)) }));
      continue;
    }
    const key = `${kind} ${groupKeyOf(item)}`;
    const known = groups.get(key);
    if (known) {
      known.push(item);
      continue;
    }
    const options = [item];
    groups.set(key, options);
    // The group stands where its first item does, while the options array goes on growing until
    // the function runs.
    fields.push(() => ({ kind, options, ...placeOf(item, groupLabel(options)) }));
  }
  // Fields at the same height keep the order of the items.
  return fields.map((complete) => complete()).sort((one, other) => one.y - other.y);
}

export const itemsOf = (field: FormField) => ('item' in field ? [field.item] : field.options);

/** As the page's scripts are told of it; `id` is its number there. */
export function fieldSpec(field: FormField, id: string): PageField {
  const { kind, label, isSearch, dialog } = field;
  const risk = riskOf(field);
  const state = stateOf(field, risk);
  const tag = [
    `${id} ${kind}${choicesOf(field)}`,
    ...(state ? [`=${cutText(state, MAX_SHOWN)}`] : []),
    ...(risk ? [`👤 ${risk}`] : []),
  ];
  return {
    id,
    tag: tag.join(' '),
    label,
    search: isSearch,
    dlg: dialog !== null,
    paxes: itemsOf(field).map(({ element }) => markOf(element)),
    opts: 'options' in field ? field.options.map(({ name }) => name) : null,
  };
}

/** One line for the model, where the page can't draw the form itself. */
export function fieldLine(field: FormField, id: string): string {
  // The first option speaks for its whole group, both for the words around it and for being
  // disabled.
  const [first] = itemsOf(field);
  const { before = [], after = '' } = first?.page.ctx ?? {};
  const quoted = (text: string) => `«${cutText(text, MAX_SHOWN)}»`;
  const name = 'item' in field ? field.item.name || field.item.page.placeholder : '';
  const options =
    'options' in field
      ? listed(
          field.options.map((option) => option.name),
          10,
          '|',
        )
      : null;
  const state = stateOf(field, riskOf(field));
  const around = [...before.map(quoted), ...(after ? [`→${quoted(after)}`] : [])].join(' ');
  return [
    `${id} ${field.kind}`,
    ...('item' in field ? [quoted(name)] : []),
    ...(around ? [`← ${around}`] : []),
    ...(options === null ? [] : [`[${options}]`]),
    ...(state ? [`=${cutText(state, MAX_SHOWN)}`] : []),
    ...(first?.disabled === 'true' ? ['⚠ недоступно'] : []),
    ...(field.dialog !== null ? ['(в окне)'] : []),
  ].join(' ');
}

function kindOf({ role, popup, pressed, readonly: isReadOnly, page }: DescribedItem): SingleKind | GroupKind | null {
  // Must precede the role test, which would drop a select shown as a listbox.
  if (page.tag === 'select') return 'select';
  if (NO_FIELD.test(role)) return null;
  // A text box that can't be typed in counts as something to open.
  if (TEXT_ROLES.has(role)) return isReadOnly === 'true' ? 'popup' : 'text';
  if (role === 'combobox' || role === 'PopUpButton') return page.editable ? 'combo' : 'popup';
  if (role === 'checkbox' || role === 'switch') return 'check';
  if (role === 'radio' || role === 'slider') return role;
  if (role === 'spinbutton') return 'text';
  // Without this a file button with no popup or pressed state would fall through to null.
  if (page.type === 'file') return 'popup';
  if (role !== 'button' || popup === 'menu') return null;
  // The property arrives as text, so "false" has to be ruled out by name.
  const opens = popup !== undefined && popup !== '' && popup !== 'false';
  if (opens) return 'popup';
  // Any pressed state makes a toggle, even "false"; a button without one needs the page to say
  // that it looks like an option.
  return pressed !== undefined || page.optionLike ? 'toggle' : null;
}

const isGroupKind = (kind: SingleKind | GroupKind): kind is GroupKind => /^(?:check|radio|toggle)$/.test(kind);

function groupKeyOf({ page, containers: [nearest] }: DescribedItem): string {
  // A shared name attribute wins over place: two radios named deck in different sections both get
  // "name deck". Otherwise the nearest container counts if it is a group, and then the section.
  if (page.nameAttr) return `name ${page.nameAttr}`;
  return nearest && isGroup(nearest) ? `group ${nearest.element}` : `section ${page.section}`;
}

const isGroup = ({ role }: { readonly role: string }) => /^(?:radio)?group$/.test(role);

function groupLabel(options: readonly DescribedItem[]): string {
  const [first] = options;
  if (!first) return '?';
  const { section, legend, label, title } = first.page;
  const group = first.containers.find(isGroup)?.name;
  // The own name comes early only for a lone option; in a larger group it would name one choice as
  // if it were the whole, so it is the last resort.
  return firstFilled(group, section, legend, options.length === 1 && first.name, label, title, first.name);
}

function singleLabel({ name, page }: DescribedItem): string {
  return firstFilled(name, page.label, page.legend, page.placeholder, page.title, page.section);
}

/**
 * Skips empty texts as well as missing ones, so a label is never empty.
 */
const firstFilled = (...texts: readonly (string | false | undefined)[]) => texts.find(Boolean) || '?';

function placeOf({ role, containers, page }: DescribedItem, label: string): FieldPlace {
  // A dialog without a name gives an empty string, not null, and still counts as a dialog.
  const dialog = containers.find((container) => container.role.includes('dialog'))?.name ?? null;
  const inPageFrame = dialog === null && containers.some((container) => PAGE_FRAME.test(container.role));
  // Lists that can be searched have such a field, too.
  const isList = role === 'combobox' && !inPageFrame && !SEARCHES.test(`${label} ${page.placeholder}`);
  // A combobox of type search outside the page frame counts as a list, unless its label or
  // placeholder speaks of searching.
  const isSearch = role === 'searchbox' || (page.type === 'search' && !isList);
  return { label, y: page.y, dialog, inPageFrame, isSearch };
}

function stateOf(field: FormField, risk: Risk | null): string {
  if ('item' in field) {
    const value = field.item.value || field.item.page.value;
    // An empty secret stays empty, so the model can tell whether it has been filled in. Other
    // values lose only their card numbers.
    return risk === 'секрет' ? value && HIDDEN : scrubCards(value, HIDDEN);
  }
  // A box in the mixed state isn't counted as chosen.
  const chosen = field.options.filter(({ checked, pressed }) => checked === 'true' || pressed === 'true');
  return chosen.map(({ name }) => name).join(', ');
}

type Risk = 'секрет' | 'файл' | 'капча' | 'недоступно';

/** Why only the person may fill it in. */
export function riskOf(field: FormField): Risk | null {
  const items = itemsOf(field);
  // The field's value isn't looked at here, only its label, type and autocomplete.
  const text = [field.label, ...items.flatMap(({ page }) => [page.type, page.ac])].join(' ').toLowerCase();
  // Nobody writes a secret by ticking a box.
  if (items.some(({ page }) => page.secret) || (!isGroupKind(field.kind) && SECRET.test(text))) return 'секрет';
  if (items.some(({ page }) => page.type === 'file')) return 'файл';
  if (CAPTCHA.test(text)) return 'капча';
  // One option that can still be used keeps the whole group open.
  return items.every(({ disabled }) => disabled === 'true') ? 'недоступно' : null;
}

function choicesOf(field: FormField): string {
  if ('options' in field) {
    // A nameless option keeps its place in the list as a dot.
    const names = field.options.map(({ name }) => name || '·');
    return `: ${listed(names, MAX_OPTIONS, ' | ')}`;
  }
  const { name, page } = field.item;
  const caption = name || page.placeholder;
  const shown = caption ? ` «${cutText(caption, MAX_SHOWN)}»` : '';
  if (field.kind !== 'select' || !page.choices) return shown;
  // A list of 15 may have been cut short by the page, so it ends with an ellipsis; one of 14 is
  // whole.
  return `${shown}: ${page.choices.join(' | ')}${page.choices.length === MAX_CHOICES ? ' | …' : ''}`;
}

function listed(names: readonly string[], most: number, separator: string): string {
  // With a limit of 14, sixteen names give fourteen and an ellipsis, while exactly fourteen give
  // no ellipsis.
  return [...names.slice(0, most), ...(names.length > most ? ['…'] : [])].join(separator);
}
