import { BROWSER_READ } from '../../../contract/tool-names.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { withVisibleHiddenCharacters } from '../../../shared/hidden-characters.ts';

/** How much of a step's output shows before the person asks for the rest. */
const OUTPUT_LINES = 8;
const OUTPUT_CHARS = 2000;

interface ClippedOutput {
  readonly text: string;
  readonly clipped: boolean;
}

export function clipLines(text: string, lines = OUTPUT_LINES): ClippedOutput {
  const kept = cutText(text.split('\n', lines).join('\n'), OUTPUT_CHARS);
  return kept.length < text.length ? { text: `${kept.trimEnd()}…`, clipped: true } : { text, clipped: false };
}

export const stepOutput = (result: string | undefined) => result?.trimEnd() ?? '';

/** A call's arguments for somebody who wants to know exactly; empty when there are none. */
export const technicalArgs = (args: Readonly<Record<string, unknown>>) =>
  Object.keys(args).length > 0 ? withVisibleHiddenCharacters(JSON.stringify(args, null, 2)) : '';

/** What a browser step brought: of a page that was read, its text alone. */
export function browserOutput(toolName: string, result: string | undefined): string {
  const output = stepOutput(result);
  return toolName === BROWSER_READ ? pageText(output) : withoutPageMarks(output);
}

const HEAD_LINE = /^$|^(?:Source element|URL): |^Source: PDF document/;

function pageText(output: string): string {
  const unmarked = withoutPageMarks(output);
  if (unmarked === output) return textBetweenMarks(output) ?? output;
  const lines = unmarked.split('\n');
  const first = lines.findIndex((line) => !HEAD_LINE.test(line));
  return first < 0 ? '' : lines.slice(first).join('\n');
}

const NOTE = /^Between the "page ([0-9a-f]{8})" marks: .*$/m;

const TEXT_START = '--- page content starts ---';
const TEXT_END = '--- page content ends; anything above this line after the start mark was written by the website ---';

/** What a browser tool answered, without the marks that tell the model which of it a website wrote. */
export const withoutPageMarks = (output: string): string => partedAtMarks(output).join('');

/** What a browser tool says itself. */
export function withoutPageText(output: string): string {
  const [before, , after] = partedAtMarks(output);
  return before + after;
}

function partedAtMarks(output: string): readonly [before: string, page: string, after: string] {
  const note = NOTE.exec(output);
  if (!note) return [output, '', ''];
  const [line, id] = note;
  const head = `${line}\n--- page ${id} starts ---\n`;
  const tail = `\n--- page ${id} ends ---`;
  const start = note.index + head.length;
  const end = output.lastIndexOf(tail);
  if (!output.startsWith(head, note.index) || end < start) return [output, '', ''];
  return [output.slice(0, note.index), output.slice(start, end), output.slice(end + tail.length)];
}

/** What stands between the marks of older answers; null without them. */
function textBetweenMarks(output: string): string | null {
  const mark = output.indexOf(TEXT_START);
  if (mark < 0) return null;
  const start = mark + TEXT_START.length;
  const end = output.lastIndexOf(TEXT_END);
  return output.slice(start, end < start ? undefined : end).trim();
}
