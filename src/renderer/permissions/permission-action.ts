import {
  BLENDER_RUN_PYTHON,
  BROWSER_SITE,
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
  SPREADSHEET_OVERWRITE_PERMISSION,
} from '../../contract/tool-names.ts';

const ACTIONS: ReadonlyMap<string, string> = new Map([
  ['edit', 'изменить файл'],
  ['write', 'создать файл'],
  ['doom_loop', 'снова выполнить то же самое действие'],
  ['webfetch', 'обратиться в интернет'],
  ['external_directory', 'обратиться к файлу вне папки чата'],
  [BROWSER_SITE, 'открыть сайт'],
  [BLENDER_RUN_PYTHON, 'выполнить скрипт в Blender'],
  [LIBRARY_FILE_PERMISSION, 'прочитать файл из «Файлов»'],
  [SPREADSHEET_OVERWRITE_PERMISSION, 'заменить данные в книге Excel'],
  [LOCAL_FILE_UPLOAD_PERMISSION, 'загрузить файл из папки на сервер'],
]);

/** What the agent wants to do, by the permission that it asks for; null when there is no word for it. */
export const permissionAction = (kind: string) => ACTIONS.get(kind) ?? null;
