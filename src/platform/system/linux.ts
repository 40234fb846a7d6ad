import { createClipboardPrograms } from './linux/clipboard.ts';
import { watchColourScheme } from './linux/colour-scheme.ts';
import { createDesktopBus } from './linux/desktop-bus.ts';
import { createFileDialog } from './linux/file-dialog.ts';
import { createFileManager } from './linux/file-manager.ts';
import { notify } from './linux/notify.ts';
import { workArea } from './linux/work-area.ts';
import { launch } from './run-program.ts';
import type { System } from './system.ts';

export function createLinux(): System {
  const connect = createDesktopBus();
  return {
    ...createFileManager(connect),
    keyNames: {
      command: 'control',
      modifiers: { control: 'Ctrl', alt: 'Alt', shift: 'Shift', meta: 'Super' },
      joint: '+',
    },
    open: (target) => launch('xdg-open', [target]),
    watchDarkness: (listener) => watchColourScheme(connect, listener),
    workArea,
    showFileDialog: createFileDialog(connect),
    showNotification: async (notification, sender) => notify(await connect(), notification, sender),
    clipboard: createClipboardPrograms(),
  };
}
