/// <reference lib="es2024.string" />
import { z } from 'zod';
import { percentDecoded } from './percent-decoded.ts';

/** Carries a file's name, encoded by `encodeFileName`, with its bytes. */
export const FILE_NAME_HEADER = 'x-orvanta-file-name';

/** In whole characters: an emoji is one. */
export const FILE_NAME_MAX_LENGTH = 255;

/** Control characters, and marks that make a name read otherwise than it is written. */
export const FILE_NAME_FORBIDDEN = /[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu;

export const fileNameSchema = z
  .string()
  .regex(new RegExp(`^.{1,${FILE_NAME_MAX_LENGTH}}$`, 'su'), `a file name has 1 to ${FILE_NAME_MAX_LENGTH} characters`);

// Composing makes one character of four at most, each of two units. Much longer texts could take it seconds.
const UNCOMPOSED_MAX_LENGTH = FILE_NAME_MAX_LENGTH * 4 * 2;

export function cleanFileName(name: string): string {
  const allowed = name.replace(FILE_NAME_FORBIDDEN, '').trimStart().slice(0, UNCOMPOSED_MAX_LENGTH);
  const composed = allowed.normalize('NFC').trim();
  return [...composed].slice(0, FILE_NAME_MAX_LENGTH).join('').trim();
}

export function encodeFileName(name: string): string {
  // Half a surrogate pair has no encoding, and systems do hand out such names.
  return encodeURIComponent(cleanFileName(name).toWellFormed());
}

/** The name in a header, or null when there is none that can be trusted. */
export function decodeFileName(header: string | null | undefined): string | null {
  const text = percentDecoded(header ?? '');
  if (text === null || text.search(FILE_NAME_FORBIDDEN) !== -1) return null;
  const name = text.trim();
  if (name.length > UNCOMPOSED_MAX_LENGTH) return null;
  return fileNameSchema.safeParse(name.normalize('NFC')).data ?? null;
}
