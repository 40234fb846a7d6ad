import { BROWSER_READ } from '../../../contract/tool-names.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { textBetweenMarks, withoutPageMarks } from './page-marks.ts';

/** How much of a step's output shows before the person asks for the rest. */
const OUTPUT_LINES = 8;
const OUTPUT_CHARS = 2000;

export interface ClippedOutput {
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
  Object.keys(args).length > 0 ? JSON.stringify(args, null, 2) : '';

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
