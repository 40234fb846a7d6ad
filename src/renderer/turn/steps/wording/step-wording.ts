import { GATEWAY_PREFIX, HUB_PREFIX, type LibraryFileRef } from '../../../../contract/tool-names.ts';
import { cutText } from '../../../../shared/cut-text.ts';
import { shownName } from '../../../../shared/hidden-characters.ts';
import { APPLICATION_TOOLS } from './application-tools.ts';
import { BROWSER_TOOLS } from './browser-tools.ts';
import { describeConnectorTool } from './connector-tool.ts';
import { ENGINE_TOOLS } from './engine-tools.ts';
import { OFFICE_TOOLS } from './office-tools.ts';
import { capitalized, facts, phrased, quoted, shortened, spelled } from './phrases.ts';
import type { DescribedCall, StepStatus, ToolWording, WordingContext } from './tool-wording.ts';

const TOOLS = new Map(Object.entries({ ...ENGINE_TOOLS, ...APPLICATION_TOOLS, ...OFFICE_TOOLS, ...BROWSER_TOOLS }));

/** How a tool call is told to the person. */
export function describeTool(
  toolName: string,
  args: DescribedCall['args'],
  context: WordingContext,
  site: string | null = null,
  result?: string,
): ToolWording {
  const call = { args, context, site, result };
  return TOOLS.get(toolName)?.(call) ?? describeConnectorTool(toolName, call) ?? describeOtherTool(toolName);
}

function describeOtherTool(toolName: string): ToolWording {
  const name = spelled(withoutPrefix(withoutPrefix(toolName, GATEWAY_PREFIX), HUB_PREFIX));
  return {
    ...phrased(['Использую инструмент', 'Использовал инструмент'], name),
    object: null,
    tally: null,
    facts: facts(['Инструмент', name]),
  };
}

const withoutPrefix = (name: string, prefix: string) => (name.startsWith(prefix) ? name.slice(prefix.length) : name);

/** Whether a tool acts in the chat's browser. */
export const hasBrowserLabel = (toolName: string) => Object.hasOwn(BROWSER_TOOLS, toolName);

/** The line of a step in the tool's own words. */
export function stepLabel(
  { present, past }: ToolWording,
  status: StepStatus,
  { goesOn, turnStopped }: { readonly goesOn: boolean; readonly turnStopped: boolean },
): string {
  if (isFailed(status)) return `${present} — не удалось`;
  if (status === 'cancelled' && goesOn) return `${present} — прервано, но могло успеть`;
  if (status === 'cancelled') return `${present} — не выполнено${turnStopped ? ' — ход остановлен' : ''}`;
  return status === 'done' ? past : present;
}

export const isFailed = (status: StepStatus) => status === 'failed-continued' || status === 'failed-final';

interface Told {
  readonly wording: ToolWording;
  /** By the connector. */
  readonly refused: boolean;
  readonly handover: string | null;
  readonly headline: { readonly text: string } | null;
  readonly file: LibraryFileRef | null;
}

/** The line that a step has instead, where something says more than the tool's own words. */
export function toldLabel({ wording, refused, handover, headline, file }: Told): string | null {
  if (refused) return `${wording.present} — нет доступа`;
  if (handover) return handover;
  if (headline) return capitalized(headline.text);
  return file && `Orvanta взял файл ${quoted(shownName(file.name))}`;
}

const READ_CHARS = 280;
const LABEL_CHARS = 140;

const MARKUP_LINE = /^\s*(?:```|~~~|\||[-*_]{3,}\s*$)/;
const BLOCK_MARKS = /^(?:\s*(?:#{1,6}|>|[-*+]|\d{1,3}[.)])\s+)+/;
const LINK = /!?\[([^\]]*)\]\([^)]*\)/g;
const STRONG_OR_CODE = /(\*\*|__|~~|`)(.+?)\1/g;
/** Marks within a word are part of it: snake_case, 2*3*4. */
const EMPHASIS = /(?<![\p{L}\p{N}_*])([*_])(?!\s)(.+?)(?<!\s)\1(?![\p{L}\p{N}_*])/gu;

/** The line for what the agent said between two calls: the first one that says something, without its Markdown. */
export function remarkLabel(markdown: string): string {
  for (const line of markdown.split('\n')) {
    const plain = plainLine(cutText(line, READ_CHARS));
    if (plain !== '') return shortened(plain, LABEL_CHARS);
  }
  return '';
}

function plainLine(line: string): string {
  if (MARKUP_LINE.test(line)) return '';
  return line.replace(BLOCK_MARKS, '').replace(LINK, '$1').replace(STRONG_OR_CODE, '$2').replace(EMPHASIS, '$2').trim();
}
