import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Application } from '../application/application.ts';
import type { Look } from '../drawing/window-look.ts';
import dialogLayer from '../page/dialog/dialog-layer.ts?script';
import type { Page, PageGuard } from '../page.ts';
import type { Theme } from '../services/system-theme.ts';
import type { Window, WindowOptions } from '../window.ts';
import type { DialogInWindow } from './dialogs.ts';

/** A page that a dialog can be drawn in. */
interface DialogPlace {
  readonly page: Page;
  /** The page is there for the dialog alone, in a window of its own. */
  readonly alone: boolean;
  leave(): void;
}

export interface DialogPlaceDeps {
  readonly application: Pick<Application, 'paths'>;
  readonly openWindow: (options: WindowOptions) => Window;
  readonly theme: Pick<Theme, 'dark'>;
  readonly look: Look;
  /** Path of a PNG file. */
  readonly icon?: string;
}

interface DialogSize {
  readonly title: string;
  readonly width: number;
  readonly height: number;
}

/** The window that the dialog belongs to, or a small one of its own where there is none that answers. */
export async function findDialogPlace(
  deps: DialogPlaceDeps,
  owner: Window | undefined,
  size: DialogSize,
): Promise<DialogPlace> {
  if (!owner || !(await answers(owner.page))) return openOwnWindow(deps, size);
  if (!owner.state.visible) owner.show();
  return { page: owner.page, alone: false, leave() {} };
}

const ANSWER_LIMIT_MS = 1_000;

function answers(page: Page): Promise<boolean> {
  if (page.destroyed) return Promise.resolve(false);
  return new Promise((settle) => {
    const limit = setTimeout(settle, ANSWER_LIMIT_MS, false);
    page
      .evaluate('true')
      .then(() => settle(true))
      .catch(() => settle(false))
      .finally(() => clearTimeout(limit));
  });
}

const EMPTY_PAGE = '<!doctype html><meta charset="utf-8"><meta name="color-scheme" content="light dark">';
const NOTHING_ALLOWED: PageGuard = { allowsNavigation: () => false, permissions: [] };

async function openOwnWindow(deps: DialogPlaceDeps, size: DialogSize): Promise<DialogPlace> {
  const { application, openWindow, theme, look, icon } = deps;
  const folder = await mkdtemp(join(application.paths.temporary, 'dialog-'));
  await writeFile(join(folder, 'index.html'), EMPTY_PAGE);
  const window = openWindow({
    ...size,
    ...(icon && { icon }),
    background: (theme.dark ? look.dark : look.light).surface,
    keepsNothing: true,
    page: {
      folder,
      origin: 'https://dialog.invalid',
      contentSecurityPolicy: "default-src 'none'; img-src 'self'",
      bridge: '() => {}',
      guard: NOTHING_ALLOWED,
    },
  });
  window.setTitle(size.title);
  const ready = new Promise<void>((settle) => {
    window.page.onLoaded(settle);
    window.onClosed(settle);
  });
  await ready;
  await rm(folder, { recursive: true, force: true });
  return { page: window.page, alone: true, leave: () => window.destroy() };
}

type Method = (...args: never[]) => unknown;

/** A dialog that lives in a page, called from here. Every call fails once the page is gone. */
export interface DrawnDialog<Dialog> {
  call<Name extends keyof Dialog & string>(
    name: Name,
    ...args: Dialog[Name] extends Method ? Parameters<Dialog[Name]> : never
  ): Promise<Dialog[Name] extends Method ? Awaited<ReturnType<Dialog[Name]>> : never>;
}

/** An expression. */
const LAYER = `(globalThis.dialogLayer ??= ${dialogLayer})`;

/** What comes unexpectedly to a window waits here until nobody writes in it. */
export async function typingPauses({ window, unexpected }: DialogInWindow): Promise<void> {
  if (!unexpected || !window || !(await answers(window.page))) return;
  await window.page.evaluate(`${LAYER}.typingPauses()`).catch(() => {}); // The page has gone.
}

let opened = 0;

/** Calls one of the functions of page/dialog/dialog-layer.ts and holds on to the dialog that it gives. */
export async function drawDialog<Dialog>(page: Page, open: string, ...args: unknown[]): Promise<DrawnDialog<Dialog>> {
  const name = `dialog${++opened}`;
  const list = (values: readonly unknown[]) => values.map((value) => JSON.stringify(value)).join(', ');
  await page.evaluate(`globalThis.${name} = ${LAYER}.${open}(${list(args)}); null`);
  return {
    call: (method, ...values) => page.evaluate(`${name}.${method}(${list(values)})`) as Promise<never>,
  };
}
