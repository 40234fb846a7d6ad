import { safeFileName } from '../../shared/safe-file-name.ts';

/** The pictures that can be saved; the first extension is the usual one. */
export const EXTENSIONS = {
  'image/png': ['png'],
  'image/jpeg': ['jpg', 'jpeg'],
  'image/webp': ['webp'],
  'image/gif': ['gif'],
} as const satisfies Record<string, readonly string[]>;

export type PictureType = keyof typeof EXTENSIONS;

export function isPictureType(mime: string): mime is PictureType {
  return Object.hasOwn(EXTENSIONS, mime);
}

/** Keeps the name's own extension where it fits the picture, and puts the right one behind any other. */
export function imageFileName(given: string, type: PictureType): string {
  const extensions: readonly string[] = EXTENSIONS[type];
  const name = given.split(/[/\\]/).at(-1)!;
  const dot = name.lastIndexOf('.');
  const own = dot > 0 ? name.slice(dot + 1) : '';
  return extensions.includes(own.toLowerCase())
    ? safeFileName(name.slice(0, dot), `.${own}`, 'Картинка')
    : safeFileName(name, `.${extensions[0]}`, 'Картинка');
}
