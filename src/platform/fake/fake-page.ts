/*
 * An in-memory page that a test can both inspect and drive. Address, zoom and pushed messages live
 * in closure variables read back through getters, while requests such as reload or printing are
 * written to the caller's `asked` array. Events go the other way: listeners join through the `on…`
 * members, and `raise` exposes the matching `tell` functions. Nothing is raised by itself, so
 * `load` changes the address without telling `onLoaded`.
 */
import { createListeners } from '../listeners.ts';
import type { ContextMenuRequest, KeyPress, Page, PageOptions } from '../page.ts';
import type { Asked } from './asked.ts';

export interface FakePage extends Page {
  readonly options: PageOptions;
  readonly pushed: { readonly channel: string; readonly payload: unknown }[];
  readonly raise: {
    loaded(): void;
    key(press: KeyPress): void;
    altTap(): void;
    contextMenu(request: ContextMenuRequest): void;
  };
}

export function createFakePage(asked: Asked[], options: PageOptions): FakePage {
  const loaded = createListeners();
  const key = createListeners<KeyPress>();
  const altTap = createListeners();
  const contextMenu = createListeners<ContextMenuRequest>();
  // Makes a recorder for a method that has no other effect: `note('reload')` called without
  // arguments adds `['page.reload']`.
  const note =
    (method: string) =>
    (...args: unknown[]) =>
      void asked.push([`page.${method}`, ...args]);
  const pushed: FakePage['pushed'] = [];
  let address = new URL(options.path ?? '/', options.origin).href;
  let destroyed = false;
  let zoomLevel = 0;
  return {
    options,
    pushed,
    get address() {
      return address;
    },
    get destroyed() {
      return destroyed;
    },
    get zoomLevel() {
      return zoomLevel;
    },
    push(channel, payload) {
      // Once the page is destroyed new messages are dropped, while those pushed earlier stay
      // readable.
      if (!destroyed) pushed.push({ channel, payload });
    },
    load(path) {
      address = new URL(path, options.origin).href;
    },
    reload: note('reload'),
    setZoomLevel(level) {
      zoomLevel = level;
    },
    setColourScheme: note('setColourScheme'),
    swallowKeys(combinations) {
      asked.push(['page.swallowKeys', combinations]);
      return () => {};
    },
    edit: note('edit'),
    async evaluate(expression) {
      asked.push(['page.evaluate', expression]);
    },
    openDeveloperTools: note('openDeveloperTools'),
    async printToPdf(settings) {
      asked.push(['page.printToPdf', settings]);
      return new TextEncoder().encode('%PDF-1.7');
    },
    destroy() {
      destroyed = true;
    },
    onLoaded: loaded.add,
    onKey: key.add,
    onAltTap: altTap.add,
    onContextMenu: contextMenu.add,
    raise: { loaded: loaded.tell, key: key.tell, altTap: altTap.tell, contextMenu: contextMenu.tell },
  };
}
