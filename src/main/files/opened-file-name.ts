import { extname } from 'node:path';
import { safeFileName } from '../../shared/safe-file-name.ts';

// biome-ignore lint/suspicious/noControlCharactersInRegex: file systems refuse them
const NOT_IN_NAMES = /[\\/:*?"<>|\u0000-\u001f]/g;
const DOTS_AND_BLANKS_AROUND = /^[.\s]+|[.\s]+$/g;
const EXTENSION = /\.[^.\s]{1,16}$/;

/** What the system starts in place of showing it. */
const RUNNABLE = new Set(
  (
    '.app .appref-ms .application .bat .cmd .com .command .cpl .desktop .exe .gadget .hta .inf .jar .js .jse .lnk ' +
    '.msc .msi .msp .pif .pkg .ps1 .psm1 .reg .scf .scr .sh .terminal .tool .url .vb .vbe .vbs .webloc .workflow ' +
    '.ws .wsc .wsf .wsh'
  ).split(' '),
);

/** The name under which a library file lies on this computer. */
export function openedFileName(name: string): string {
  const clean = name.replace(NOT_IN_NAMES, '_').replace(DOTS_AND_BLANKS_AROUND, '');
  const extension = EXTENSION.exec(clean)?.[0] ?? '';
  return safeFileName(clean.slice(0, clean.length - extension.length), extension, 'file');
}

export function isRunnable(fileName: string): boolean {
  return RUNNABLE.has(extname(fileName).toLowerCase());
}
