/*
 * Carries out the system functions on macOS by running its command line programs. Dialogs, the
 * work area and pictures need more than a ready-made command, so they go through osascript with
 * the JavaScript texts kept here. Those that answer print JSON, which is parsed on this side. Dark
 * mode is asked for again and again through poll.
 */
import { poll } from './poll.ts';
import { macosProxies } from './proxy-settings.ts';
import { feed, launch, outputOf } from './run-program.ts';
import type { ShowFileDialog, System } from './system.ts';

/** The setting is absent while the system is light. */
const prefersDark = () =>
  outputOf('defaults', ['read', '-g', 'AppleInterfaceStyle']).then(
    (style) => style.trim() === 'Dark',
    () => false,
  );

/**
 * osascript prints the value of the last expression, which is how the JSON gets out. visibleFrame
 * leaves out the menu bar and the Dock.
 */
const WORK_AREA = `ObjC.import('AppKit');
const { size } = $.NSScreen.screens.objectAtIndex(0).visibleFrame;
JSON.stringify({ width: size.width, height: size.height })`;

/** Text from outside reaches a script as its argument, never as a part of it. */
const script = (text: string, ...args: string[]) => ['-l', 'JavaScript', '-e', text, ...args];

/**
 * The endings of pick steer the dialog: "files" and "folders" end with "s" and allow several
 * choices. An extension "*" lifts the restriction to types. One choice comes back bare and several
 * as a list, so concat makes a list of either. Error -128 means that the person cancelled; it
 * becomes null, while other errors make osascript fail.
 */
const FILE_DIALOG = `function run([text]) {
  const { title, pick, filters, folder, name } = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  const options = { withPrompt: title, defaultLocation: Path(folder) };
  const extensions = filters.flatMap((filter) => filter.extensions);
  if (pick.startsWith('file') && extensions.length > 0 && !extensions.includes('*')) options.ofType = extensions;
  if (pick.endsWith('s')) options.multipleSelectionsAllowed = true;
  try {
    if (pick === 'save') return JSON.stringify([String(app.chooseFileName({ ...options, defaultName: name }))]);
    const chosen = pick.startsWith('folder') ? app.chooseFolder(options) : app.chooseFile(options);
    return JSON.stringify([].concat(chosen).map(String));
  } catch (error) {
    if (error.errorNumber === -128) return 'null';
    throw error;
  }
}`;

const showFileDialog: ShowFileDialog = async (request) =>
  JSON.parse(await outputOf('osascript', script(FILE_DIALOG, JSON.stringify(request)))) as string[] | null;

/**
 * The picture arrives on standard input as PNG bytes. The pasteboard has to be cleared before it
 * takes new data. In this bridge, naming a method without arguments already calls it.
 */
const WRITE_PICTURE = `ObjC.import('AppKit');
const picture = $.NSFileHandle.fileHandleWithStandardInput.readDataToEndOfFile;
$.NSPasteboard.generalPasteboard.clearContents;
$.NSPasteboard.generalPasteboard.setDataForType(picture, 'public.png');`;

export const macos: System = {
  keyNames: {
    command: 'meta',
    modifiers: { control: '⌃', alt: '⌥', shift: '⇧', meta: '⌘' },
    joint: '',
  },
  open: (target) => launch('open', [target]),
  // Programs are folders here: opened, they would run.
  showFolder: (folder) => launch('open', ['-R', folder]),
  showInFolder: (path) => launch('open', ['-R', path]),
  watchDarkness: (listener) => poll(prefersDark, listener),
  // null stands for a script that failed.
  workArea: () => outputOf('osascript', script(WORK_AREA)).then(JSON.parse, () => null),
  showFileDialog,
  showNotification: null,
  clipboard: {
    readText: () => outputOf('pbpaste', []),
    writeText: (text) => feed('pbcopy', [], text),
    writePicture: (png) => feed('osascript', script(WRITE_PICTURE), png),
  },
  proxySettings: async () => macosProxies(await outputOf('scutil', ['--proxy'])),
};
