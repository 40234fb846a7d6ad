import { actPart } from './acting/act-part.ts';
import type { PagePart } from './commands/page-commands.ts';
import { cursorPart } from './cursor/cursor-part.ts';
import { formPart } from './forms/form-part.ts';
import { seePart } from './reading/see-part.ts';
import { startRuntime } from './runtime/page-runtime.ts';

const PARTS: readonly PagePart[] = [cursorPart, formPart, seePart, actPart];

/** Run in every document that the agent may meet. `binding`: the page's function that reaches the main process. */
export function startPageScripts(binding: string): void {
  startRuntime(binding, PARTS);
}
