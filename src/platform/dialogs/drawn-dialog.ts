import dialogLayer from '../page/dialog/dialog-layer.ts?script';
import type { Page } from '../page.ts';

type Method = (...args: never[]) => unknown;

/** A dialog that lives in a page, called from here. Every call fails once the page is gone. */
export interface DrawnDialog<Dialog> {
  call<Name extends keyof Dialog & string>(
    name: Name,
    ...args: Dialog[Name] extends Method ? Parameters<Dialog[Name]> : never
  ): Promise<Dialog[Name] extends Method ? Awaited<ReturnType<Dialog[Name]>> : never>;
}

let opened = 0;

/** Calls one of the functions of page/dialog/dialog-layer.ts and holds on to the dialog that it gives. */
export async function drawDialog<Dialog>(page: Page, open: string, ...args: unknown[]): Promise<DrawnDialog<Dialog>> {
  const name = `dialog${++opened}`;
  const list = (values: readonly unknown[]) => values.map((value) => JSON.stringify(value)).join(', ');
  await page.evaluate(
    `globalThis.dialogLayer ??= ${dialogLayer}; globalThis.${name} = dialogLayer.${open}(${list(args)}); null`,
  );
  return {
    call: (method, ...values) => page.evaluate(`${name}.${method}(${list(values)})`) as Promise<never>,
  };
}
