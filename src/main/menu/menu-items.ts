/*
 * Describes the menu as plain data, without touching a window or the system. menuItems puts the
 * submenus together from ITEMS, which holds the label and key for each id, and from the
 * circumstances it is given: system, packaging and theme. The ids are what ties the menu to its
 * handler: a theme's id is built here with a prefix, and themeOfItem turns it back into the
 * choice. The same arguments give the same menu, so a change of theme means building it again.
 */
import type { MenuItem } from '../../platform/menus/menus.ts';
import type { MenuCommand } from '../../shared/menu-commands.ts';
import { THEME_CHOICES, THEME_LABELS, type ThemeChoice } from '../../shared/theme.ts';
import type { ZoomAction } from '../settings/zoom-level.ts';

/** What the menu does without the interface page. */
export type MainMenuAction = 'close-window' | ZoomAction;

export interface MenuCircumstances {
  readonly packaged: boolean;
  readonly platform: NodeJS.Platform;
  readonly theme: ThemeChoice;
}

/**
 * Used both to make the ids and to read them, so the two can't drift apart.
 */
const THEME_PREFIX = 'theme-';

export function themeOfItem(id: string): ThemeChoice | undefined {
  // Compares with the known choices instead of cutting the prefix off: 'theme-dark' gives 'dark',
  // while 'theme-' with an unknown ending gives undefined.
  return THEME_CHOICES.find((choice) => id === THEME_PREFIX + choice);
}

type ItemLook = Pick<MenuItem, 'label' | 'accelerator' | 'acceleratorShownOnly'>;

/** Keys that are only shown are the interface page's own. */
const ITEMS: Readonly<Record<MenuCommand | MainMenuAction, ItemLook>> = {
  'new-chat': { label: 'Новый разговор', accelerator: 'CommandOrControl+N', acceleratorShownOnly: true },
  'open-folder': { label: 'Открыть папку…', accelerator: 'CommandOrControl+Shift+O' },
  settings: { label: 'Настройки', accelerator: 'CommandOrControl+,', acceleratorShownOnly: true },
  'sign-out': { label: 'Выйти из аккаунта' },
  'toggle-sidebar': { label: 'Боковая панель', accelerator: 'CommandOrControl+B', acceleratorShownOnly: true },
  'report-problem': { label: 'Сообщить о проблеме' },
  about: { label: 'О программе' },
  'close-window': { label: 'Закрыть окно' },
  'zoom-in': { label: 'Увеличить', accelerator: 'CommandOrControl+=' },
  'zoom-out': { label: 'Уменьшить', accelerator: 'CommandOrControl+-' },
  'reset-zoom': { label: 'Фактический размер', accelerator: 'CommandOrControl+0' },
};

/**
 * Chosen items come back to the handler by this id, so it must be a key of ITEMS.
 */
const item = (id: keyof typeof ITEMS): MenuItem => ({ id, ...ITEMS[id] });
/**
 * Another key for an action that is already in the menu. It keeps the id, so the choice is handled
 * alike, and is hidden so that the label is not listed twice. The accelerator stands after the
 * spread to replace the usual one.
 */
const furtherKey = (id: ZoomAction, accelerator: string): MenuItem => ({ ...item(id), accelerator, hidden: true });
const submenu = (label: string, items: MenuItem[]): MenuItem => ({ kind: 'submenu', label, items });
/**
 * One object stands in many places of the menu, so it must not be changed.
 */
const separator: MenuItem = { kind: 'separator' };

/** The whole menu of the program as this system has it. */
export function menuItems({ packaged, platform, theme }: MenuCircumstances): MenuItem[] {
  const mac = platform === 'darwin';
  // One radio item is checked, the one whose choice equals the given theme.
  const themes = THEME_CHOICES.map(
    (choice): MenuItem => ({
      kind: 'radio',
      id: THEME_PREFIX + choice,
      label: THEME_LABELS[choice],
      checked: choice === theme,
    }),
  );

  // Built on every system but put into the menu on macOS alone, where the first submenu is the
  // program's own. Elsewhere its items are spread over the file and help menus.
  const program = submenu('Orvanta', [
    item('about'),
    separator,
    { ...item('settings'), label: 'Настройки…' },
    separator,
    { role: 'quit', label: 'Завершить Orvanta', accelerator: 'Command+Q' },
  ]);
  // Off macOS this menu also takes the settings and the way out, which macOS has in the program's
  // menu. The settings bring a separator of their own, so no two separators meet.
  const file = submenu('Файл', [
    item('new-chat'),
    item('open-folder'),
    separator,
    ...(mac ? [] : [item('settings'), separator]),
    item('sign-out'),
    separator,
    item('close-window'),
    // The key quits from every page, also from those without this menu.
    ...(mac ? [] : [{ role: 'quit', label: 'Выход', accelerator: 'Ctrl+Q', acceleratorShownOnly: true } as const]),
  ]);
  // These items name roles instead of ids, so they don't pass through ITEMS. Only redo is given a
  // key here, and not on macOS, where the spread of false adds nothing.
  const edit = submenu('Правка', [
    { role: 'undo', label: 'Отменить' },
    { role: 'redo', label: 'Повторить', ...(!mac && { accelerator: 'Ctrl+Y' }) },
    separator,
    { role: 'cut', label: 'Вырезать' },
    { role: 'copy', label: 'Копировать' },
    { role: 'paste', label: 'Вставить' },
    { role: 'select-all', label: 'Выделить всё' },
  ]);
  // Zooming in can be done with three keys: the visible item has the equals sign, and two hidden
  // ones add Plus and the plus of the number pad.
  const view = submenu('Вид', [
    item('toggle-sidebar'),
    submenu('Тема', themes),
    separator,
    item('zoom-in'),
    item('zoom-out'),
    item('reset-zoom'),
    furtherKey('zoom-in', 'CommandOrControl+Plus'),
    furtherKey('zoom-in', 'CommandOrControl+numadd'),
    furtherKey('zoom-out', 'CommandOrControl+numsub'),
    furtherKey('reset-zoom', 'CommandOrControl+num0'),
    separator,
    { role: 'full-screen', label: 'Полноэкранный режим', accelerator: mac ? 'Control+Command+F' : 'F11' },
  ]);
  const development = submenu('Разработка', [
    { role: 'reload', label: 'Перезагрузить', accelerator: 'CommandOrControl+R' },
    { role: 'developer-tools', label: 'Инструменты разработчика', accelerator: 'CommandOrControl+Shift+I' },
  ]);
  const window = submenu('Окно', [{ role: 'minimise', label: 'Свернуть', accelerator: 'Command+M' }]);
  // The program's information is listed once on every system: here, or in the program's menu on
  // macOS.
  const help = submenu('Справка', [item('report-problem'), ...(mac ? [] : [item('about')])]);

  // The order here is the order on screen. A packaged Linux build gets four menus: file, edit,
  // view and help; an unpackaged one on macOS gets all seven.
  return [
    ...(mac ? [program] : []),
    file,
    edit,
    view,
    ...(packaged ? [] : [development]),
    ...(mac ? [window] : []),
    help,
  ];
}
