import type { FieldEdit } from '../kit/edit-field.ts';

const NUMBERED = /^(\s*)(\d+)([.)]\s+)(.*)$/;
const BULLETED = /^(\s*[-*•]\s+)(.*)$/;

/** A new line in a Markdown list: the next item, or the list's end after an empty one. Null outside of lists. */
export function continueList(text: string, caret: number): FieldEdit | null {
  const at = Math.min(Math.max(caret, 0), text.length);
  const lineStart = text.lastIndexOf('\n', at - 1) + 1;
  const item = listItem(text.slice(lineStart, at));
  if (item === null) return null;
  const rest = text.slice(at);
  if (item.empty) return { text: text.slice(0, lineStart) + rest, caret: lineStart };
  const before = `${text.slice(0, at)}\n${item.next}`;
  return { text: before + rest, caret: before.length };
}

function listItem(line: string): { readonly next: string; readonly empty: boolean } | null {
  const [, indent = '', number, delimiter = '', content = ''] = NUMBERED.exec(line) ?? [];
  if (number) return { next: `${indent}${BigInt(number) + 1n}${delimiter}`, empty: content.trim() === '' };
  const [, bullet, bulleted = ''] = BULLETED.exec(line) ?? [];
  return bullet ? { next: bullet, empty: bulleted.trim() === '' } : null;
}
