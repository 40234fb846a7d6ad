/*
 * Gathers the three application kinds into one list, in a fixed order.
 */
import type { DriverKind } from './driver-kind.ts';
import { excel } from './excel/excel.ts';
import { powerpoint } from './powerpoint/powerpoint.ts';
import { word } from './word/word.ts';

export const KINDS: readonly DriverKind[] = [word, excel, powerpoint];
