/*
 * Holds the fixed look and Russian wording of what the platform draws itself: a font with light
 * and dark colours, labels for the editing commands, and texts for the file browser. All of it is
 * constant data that nothing here computes or changes.
 */
import type { FileBrowserTexts } from '../../platform/drawing/file-browser.ts';
import type { Look } from '../../platform/drawing/window-look.ts';
import type { EditingCommand } from '../../platform/page.ts';

/** For the menus and dialogs that the platform draws by itself; the interface has its own tokens. */
export const platformLook: Look = {
  font: 'Onest, system-ui, sans-serif',
  light: {
    surface: '#fffdfa',
    text: '#141210',
    quietText: '#736b62',
    line: '#e4ded5',
    highlight: '#f1ece4',
    accent: '#cd3817',
    textOnAccent: '#ffffff',
  },
  dark: {
    surface: '#1c1917',
    text: '#f6f3ee',
    quietText: '#a39a90',
    line: '#2e2a26',
    highlight: '#2b2723',
    accent: '#ff6a3d',
    textOnAccent: '#141210',
  },
};

/**
 * Keyed by `EditingCommand`, so the compiler rejects a missing or misspelt command.
 */
export const editingTexts: Readonly<Record<EditingCommand, string>> = {
  undo: 'Отменить',
  redo: 'Повторить',
  cut: 'Вырезать',
  copy: 'Копировать',
  paste: 'Вставить',
  'select-all': 'Выделить всё',
};

/**
 * `{name}` in the question about replacing is literal text in a plain string, not an
 * interpolation, so it must survive any rewording.
 */
export const fileBrowserTexts: FileBrowserTexts = {
  language: 'ru',
  open: 'Открыть',
  choose: 'Выбрать',
  save: 'Сохранить',
  replace: 'Заменить',
  cancel: 'Отмена',
  create: 'Создать',
  name: 'Имя',
  fileType: 'Тип файлов',
  newFolder: 'Новая папка',
  emptyFolder: 'Здесь ничего нет',
  noSubfolders: 'Вложенных папок нет',
  notFound: 'Такого файла или папки нет',
  unreadable: 'Папка не открывается',
  replaceQuestion: 'Файл «{name}» уже есть. Заменить его?',
};
