import { isJsonObject } from './json-object.ts';

/** The connectors' server in the engine's configuration. */
export const GATEWAY_SERVER_ID = 'orvanta';
/** The engine puts it before the name of each of that server's tools. */
export const GATEWAY_PREFIX = `${GATEWAY_SERVER_ID}_`;
export const SEARCH_TOOLS_NAME = 'search_tools';
export const CALL_TOOL_NAME = 'call_tool';
export const GATEWAY_SEARCH_TOOL = `${GATEWAY_PREFIX}${SEARCH_TOOLS_NAME}`;
export const GATEWAY_CALL_TOOL = `${GATEWAY_PREFIX}${CALL_TOOL_NAME}`;

/** The server of the Office and Blender tools. */
export const HUB_SERVER_ID = 'hub';
export const HUB_PREFIX = `${HUB_SERVER_ID}_`;
export const PRESENTATION_SLIDE_IMAGE = 'presentation_slide_image';
export const PRESENTATION_ADD_PICTURE = 'presentation_add_picture';
/** Also the permission that is asked before a script runs. */
export const BLENDER_RUN_PYTHON = 'hub_blender_run_python';
/** Permission to replace what a spreadsheet holds. */
export const SPREADSHEET_OVERWRITE_PERMISSION = 'hub_spreadsheet_edit_confirmed';

export const BROWSER_SCREENSHOT = 'screenshot';
export const BROWSER_FILL = 'fill';
export const BROWSER_FIND = 'find';
export const BROWSER_NAVIGATE = 'navigate';
export const BROWSER_LOOK = 'look';
export const BROWSER_LINKS = 'links';
export const BROWSER_READ = 'read_text';
export const BROWSER_TABLE = 'table';
export const BROWSER_COMMANDS = 'commands';
export const BROWSER_WATCH = 'watch';
export const BROWSER_TABS = 'tabs';
export const BROWSER_GO = 'go';
export const BROWSER_FLOW = 'flow';
export const BROWSER_KEY = 'key';
export const BROWSER_FORM = 'form';

/** Reads one page through the scripts in it. */
export type PageReadingTool =
  | typeof BROWSER_LOOK
  | typeof BROWSER_LINKS
  | typeof BROWSER_FIND
  | typeof BROWSER_READ
  | typeof BROWSER_TABLE
  | typeof BROWSER_COMMANDS
  | typeof BROWSER_WATCH
  | typeof BROWSER_FORM;
/** Presses and types in a page. */
export type ActingTool = typeof BROWSER_FILL | typeof BROWSER_GO | typeof BROWSER_FLOW | typeof BROWSER_KEY;
/** Every tool of the browser: a table over them can't lack one. */
export type BrowserTool =
  PageReadingTool | ActingTool | typeof BROWSER_SCREENSHOT | typeof BROWSER_TABS | typeof BROWSER_NAVIGATE;

/** Permission for an action on a page that can't be taken back. */
export const BROWSER_IRREVERSIBLE = 'browser_irreversible';
/** Permission to open a site. */
export const BROWSER_SITE = 'browser_site';
/** Where a call's metadata name the tab that it used. */
export const BROWSER_TAB_METADATA = 'browserTab';
/** And what has come of it there: a `BrowserOutcome`. */
export const BROWSER_OUTCOME_METADATA = 'browserOutcome';

/** The model's own tool for saying that something goes wrong. */
export const REPORT_SIGNAL_TOOL = 'report_signal';

/** Shows the person a dashboard. */
export const SHOW_ARTIFACT = 'show_artifact';

export const TASK_CREATE = 'deferred_task_create';
export const TASK_LIST = 'deferred_task_list';
export const TASK_DELETE = 'deferred_task_delete';

/** Runs a Python cell in the chat's sandbox on the server. */
export const RUN_PYTHON = 'run_python';

export const FILES_SEARCH = 'files_search';
export const FILES_ATTACH = 'files_attach';
export const FILES_UPLOAD_LOCAL = 'files_upload_local';
export const FILES_OUTLINE = 'files_outline';
export const FILES_READ = 'files_read';
export const FILES_FIND = 'files_find';
export const FILES_SUMMARY = 'files_summary';
export const FILES_TABLES = 'files_tables';
/** Permission to read a library file into the chat. */
export const LIBRARY_FILE_PERMISSION = 'library_file';
/** Permission to upload a file of the working folder. */
export const LOCAL_FILE_UPLOAD_PERMISSION = 'local_file_upload';
/** Where a call's metadata name the library file that it took. */
export const LIBRARY_FILE_METADATA = 'libraryFile';
/** True there once the person has let a file go to the server. */
export const SENDING_METADATA = 'sending';

/** Tools whose call names one library file. */
export const TAKES_LIBRARY_FILE: ReadonlySet<string> = new Set([
  FILES_ATTACH,
  FILES_OUTLINE,
  FILES_READ,
  FILES_FIND,
  FILES_SUMMARY,
  FILES_TABLES,
]);

export interface LibraryFileRef {
  readonly fileId: string;
  readonly name: string;
}

export function readLibraryFileRef(value: unknown): LibraryFileRef | null {
  const { fileId, name } = isJsonObject(value) ? value : {};
  return isFilled(fileId) && isFilled(name) ? { fileId, name } : null;
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** The library file that a tool call took. */
export function attachedFileOf(metadata: unknown): LibraryFileRef | null {
  return isJsonObject(metadata) ? readLibraryFileRef(metadata[LIBRARY_FILE_METADATA]) : null;
}
