import type { Page } from '../page.ts';

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** Takes a PNG file's bytes. */
  writePicture(png: Uint8Array): Promise<void>;
}

interface ClipboardDeps {
  readonly system: { readonly clipboard: Clipboard };
  readonly openPages: () => Page[];
}

const READ_TEXT = `navigator.permissions.query({ name: 'clipboard-read' })
  .then(({ state }) => state === 'granted' ? navigator.clipboard.readText() : null)`;

const writeText = (text: string) => `navigator.clipboard.writeText(${JSON.stringify(text)}).then(() => true)`;

const writePicture = (png: Uint8Array) => `navigator.clipboard.write([new ClipboardItem({
  'image/png': new Blob([Uint8Array.fromBase64('${Buffer.from(png).toString('base64')}')], { type: 'image/png' }),
})]).then(() => true)`;

/** Chromium lends the clipboard to the focused page alone; without one a program of the system serves. */
export function createClipboard({ system, openPages }: ClipboardDeps): Clipboard {
  /** Null when no page has the focus or may do it. */
  const byFocusedPage = async (expression: string): Promise<unknown> => {
    const answers = openPages().map((page) =>
      page.evaluate(`document.hasFocus() ? ${expression} : null`).catch(() => null),
    );
    return (await Promise.all(answers)).find((answer) => answer !== null) ?? null;
  };
  return {
    async readText() {
      const text = await byFocusedPage(READ_TEXT);
      return typeof text === 'string' ? text : system.clipboard.readText();
    },
    async writeText(text) {
      if (!(await byFocusedPage(writeText(text)))) await system.clipboard.writeText(text);
    },
    async writePicture(png) {
      if (!(await byFocusedPage(writePicture(png)))) await system.clipboard.writePicture(png);
    },
  };
}
