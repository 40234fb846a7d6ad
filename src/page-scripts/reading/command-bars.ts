/*
 * Lists the commands of a page as text, one line for each bar of buttons, followed by what is
 * selected and what has the focus. The scanned elements are filtered, grouped by their bar and
 * turned into tokens; the same pass collects the buttons that open menus, which are returned
 * beside the text. With a dialog open, only the commands of the last one scanned are listed.
 */
import { groupBy } from '../../shared/group-by.ts';
import type { AnswerOf } from '../commands/page-commands.ts';
import type { PageMenu } from '../commands/reading-commands.ts';
import { shortText } from '../seeing/clean-text.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { firstHeading, labelOf, nameOf } from './element-names.ts';
import { refOf } from './element-numbers.ts';
import { isOff, OFF_NOTE, tokenOf } from './element-token.ts';
import { windowName, windowOver } from './foreign-windows.ts';
import { type PageScan, type ScannedElement, scanPage } from './page-scan.ts';
import { itemToken, selectedItems } from './selected-items.ts';

/**
 * Word stems, matched anywhere in a name and in either case. "Отменить заказ" is marked, a plain
 * "Отмена" is not.
 */
const RISK = new RegExp(
  [
    'удал|delete|remove|отправ|send|сохран|save|запис|провест|провед|оплат|pay|опубликов|publish|submit',
    'подтверд|confirm|подпис|sign|архив|archive|списат|отмен.*(?:заказ|сч[её]т|документ)',
    'пометить на удаление|закрыть (?:сделку|задачу|заказ)',
  ].join('|'),
  'i',
);
/**
 * The lookahead stands in for \b, which knows no Cyrillic letters: "Ещё 5" is a menu, "Moreover"
 * is not.
 */
const MENU = /^(?:ещё|еще|more|…|\.\.\.|⋯|⋮|действия|actions|меню|menu)(?![\p{L}\p{N}])/iu;

/** Stands behind the name of whatever changes data. */
export const riskNote = (name: string) => (RISK.test(name) ? ' ⚠' : '');

const BARS = '[role="toolbar"], [role="menubar"], [role="tablist"], menu';

/** The buttons of the page, or of the dialog over it, with what they would work on. */
export function showCommands(): AnswerOf<'commands'> {
  const scan = scanPage();
  const dialog = scan.dialogs.at(-1);
  // Buttons outside of a bar are grouped by their direct parent.
  const bars = groupBy(
    commandsOf(scan, dialog),
    ({ element }) => element.closest(BARS) ?? element.parentElement ?? document.body,
  );
  // Filled by commandToken while the lines are built.
  const menus: PageMenu[] = [];
  const lines = Array.from(
    bars,
    ([bar, commands]) => barPrefix(bar) + commands.map((command) => commandToken(command, menus)).join(' '),
  );
  const selected = selectedItems().map(itemToken).join(' ');
  const texts = [
    dialog ? `команды окна «${shortText(firstHeading(dialog) || nameOf(dialog), 40)}»:` : 'команды:',
    ...(lines.length > 0 ? lines : ['кнопок-команд нет']),
    `выделено: ${selected || 'ничего'}`,
    ...focusLine(),
  ];
  // The legend is added only where some line bears the sign.
  if (texts.some((text) => text.includes('⚠')))
    texts.push('⚠ — меняет данные: только по прямой просьбе пользователя и после проверки выделенного, иначе handoff');
  return { text: texts.join('\n'), menus };
}

function commandsOf({ elements }: PageScan, dialog: Element | undefined): ScannedElement[] {
  return elements.filter(({ element, kind, context }) => {
    if (context.hidden || context.dialog !== (dialog ?? null)) return false;
    if (!dialog && /^(?:шапка|подвал)$/.test(context.area.kind)) return false;
    // It is content: a table of them would bury the commands.
    if (element.getAttribute('role') === 'gridcell') return false;
    // Menu items and tabs are let in by role, because kindOf counts them as links.
    return kind === 'b' || kind === 'B' || /^(?:menuitem|tab)$/.test(element.getAttribute('role') ?? '');
  });
}

function barPrefix(bar: Element): string {
  const over = windowOver(bar);
  if (over) return `поверх страницы «${windowName(over)}»: `;
  const label = labelOf(bar);
  if (label) return `«${shortText(label, 30)}» `;
  return bar.getAttribute('role') === 'toolbar' ? 'панель: ' : '';
}

function commandToken(command: ScannedElement, menus: PageMenu[]): string {
  const { element } = command;
  const name = nameOf(element);
  const isMenu = !/^(?:false)?$/.test(element.getAttribute('aria-haspopup') ?? '') || MENU.test(name);
  const note = isOff(element) ? OFF_NOTE : '';
  // Takes off the closing bracket, and the note before it if there is one, so that the warning and
  // the menu sign come before the note.
  const token = tokenOf(command, name).slice(0, -1 - note.length);
  if (isMenu) menus.push({ ref: refOf(element, 'b'), name });
  return `${token}${riskNote(name)}${isMenu ? ' · меню' : ''}${note}]`;
}

function focusLine(): string[] {
  const focused = document.activeElement;
  // The body has the focus when nothing else does, so it counts as none.
  if (!focused || focused === document.body || isInOwnLayer(focused)) return [];
  return [`фокус: ${focused.localName === 'tr' ? itemToken(focused) : `«${shortText(nameOf(focused), 40)}»`}`];
}
