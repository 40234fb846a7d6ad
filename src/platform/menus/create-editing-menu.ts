/*
 * Offers editing commands when a page reports a context menu request. The request decides which
 * commands are listed, `drawMenu` shows them in the page and answers with a number, and that
 * number leads back to the command which the page then carries out.
 */
import type { Application } from '../application/application.ts';
import type { DrawnItem } from '../drawing/drawn-menu.ts';
import type { Look } from '../drawing/window-look.ts';
import type { Dispose } from '../listeners.ts';
import type { ContextMenuRequest, EditingCommand, Page } from '../page.ts';
import { type KeyNames, readAccelerator } from './accelerator.ts';
import { drawMenu } from './draw-menu.ts';

interface EditingMenuDeps {
  readonly application: Application;
  readonly keyNames: KeyNames;
  readonly look: Look;
  readonly texts: Readonly<Record<EditingCommand, string>>;
}

/** The fields' own keys, which the browser acts on. */
export const EDITING_ACCELERATORS: Readonly<Record<EditingCommand, string>> = {
  undo: 'CommandOrControl+Z',
  redo: 'CommandOrControl+Shift+Z',
  cut: 'CommandOrControl+X',
  copy: 'CommandOrControl+C',
  paste: 'CommandOrControl+V',
  'select-all': 'CommandOrControl+A',
};

/**
 * Each null is a separator and takes up an index as the commands do.
 */
const IN_FIELDS = ['undo', 'redo', null, 'cut', 'copy', 'paste', null, 'select-all'] as const;
/**
 * In a field without a selection these stay listed but are disabled.
 */
const NEEDS_SELECTION: readonly EditingCommand[] = ['cut', 'copy'];

/** The context menu of editable fields and of selected text, in every page. */
export function createEditingMenu({ application, keyNames, look, texts }: EditingMenuDeps): Dispose {
  const show = async (page: Page, request: ContextMenuRequest) => {
    // Selected text outside a field can only be copied; with neither a field nor a selection, no
    // menu is drawn.
    const commands = request.editable ? IN_FIELDS : request.selection ? (['copy'] as const) : [];
    if (commands.length === 0) return;
    // `number` is the index in `commands`, separators included: in a field, undo is 0, cut is 3
    // and copy is 4.
    const items = commands.map(
      (command, number): DrawnItem =>
        command === null
          ? { kind: 'separator' }
          : {
              kind: 'item',
              number,
              label: texts[command],
              keys: readAccelerator(EDITING_ACCELERATORS[command], keyNames).written,
              disabled: !request.selection && NEEDS_SELECTION.includes(command),
              checked: false,
            },
    );
    // No choice becomes -1, which finds no command. `??` matters here, because 0 is a real choice:
    // undo.
    const command = commands[(await drawMenu(page, items, request, look)) ?? -1];
    if (command) page.edit(command);
  };
  return application.onPage((page) => {
    page.onContextMenu((request) => void show(page, request));
  });
}
