import { closesTopLevelFence, type FenceMarker, topLevelFence } from './fences.ts';
import { continues, detached } from './growing-text.ts';
import { detailsAfter } from './known-html.ts';

const RUN_LENGTH = 32;
const CODE_INDENT = 4;
const LIST_ITEM = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/;
const MAY_BE_LIST_ITEM = /^\d{1,9}$/;
const NOTE = /^\[\^[^\]\s]+\]:/;
const DEFINITION = /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)*(\[(?:\\.|[^\]\\])+\]:.*)/;
const COMMENT = /^ {0,3}<!--/;
const DETAILS = /^ {0,3}<details\b/i;

interface MarkdownBlocks {
  /** The blocks in order, a fixed number to a run. A run of finished blocks stays the same array. */
  readonly runs: readonly (readonly string[])[];
  /** The lines that define links and footnotes for all blocks. */
  readonly definitions: string;
}

/** What the next line's meaning depends on. */
interface Progress {
  readonly blockStart: number;
  readonly lineStart: number;
  readonly fence: FenceMarker | null;
  /** A block has ended that needs no blank line after it. */
  readonly afterEnd: boolean;
  readonly afterBlank: boolean;
  /** No paragraph goes on in which a definition would be text. */
  readonly mayDefine: boolean;
  /** The line before defines a link, or belongs to the lines that do: its address or title may follow. */
  readonly defines: boolean;
  readonly inComment: boolean;
  /** How many `<details>` are open. */
  readonly details: number;
  /** How far a line is indented that belongs to the last item of the block's list; 0 without a list. */
  readonly itemIndent: number;
}

const START: Progress = {
  blockStart: 0,
  lineStart: 0,
  fence: null,
  afterEnd: false,
  afterBlank: false,
  mayDefine: true,
  defines: false,
  inComment: false,
  details: 0,
  itemIndent: 0,
};

/**
 * Cuts a Markdown text into blocks that can be read each by itself. While the text grows, finished blocks aren't looked
 * at again: another word costs in a long text what it costs in a short one.
 */
export function createBlockSplitter(): (text: string, growing: boolean) => MarkdownBlocks {
  let seen = '';
  let at = START;
  let fullRuns: string[][] = [];
  let lastRun: string[] = [];
  let definitions = '';

  function finishBlock(block: string) {
    lastRun.push(detached(block));
    if (lastRun.length < RUN_LENGTH) return;
    fullRuns = [...fullRuns, lastRun];
    lastRun = [];
  }

  return (text, growing) => {
    if (!continues(text, seen)) {
      at = START;
      fullRuns = [];
      lastRun = [];
      definitions = '';
    }
    seen = text;
    for (let end = text.indexOf('\n', at.lineStart); end >= 0; end = text.indexOf('\n', at.lineStart)) {
      const line = text.slice(at.lineStart, end);
      if (beginsBlock(line, at)) {
        finishBlock(text.slice(at.blockStart, at.lineStart - 1));
        at = { ...START, blockStart: at.lineStart, lineStart: at.lineStart };
      }
      definitions += definitionIn(line, at);
      at = { ...progressAfter(line, at), lineStart: end + 1 };
    }

    const line = text.slice(at.lineStart);
    const split = beginsBlock(line, at) && !(growing && MAY_BE_LIST_ITEM.test(line));
    const end = split ? [text.slice(at.blockStart, at.lineStart - 1), line] : [text.slice(at.blockStart)];
    const shown = [...lastRun, ...end];
    return {
      runs: [...fullRuns, shown.slice(0, RUN_LENGTH), shown.slice(RUN_LENGTH)].filter((run) => run.length > 0),
      definitions: growing ? definitions : definitions + definitionIn(line, at),
    };
  };
}

function beginsBlock(line: string, at: Progress): boolean {
  if (at.fence || at.inComment || at.details > 0 || at.lineStart === at.blockStart || !line.trim()) return false;
  if (at.afterEnd || fenceOutsideList(line, at) || NOTE.test(line)) return true;
  return at.afterBlank && /^\S/.test(line) && !LIST_ITEM.test(line);
}

function progressAfter(line: string, at: Progress): Progress {
  if (at.inComment) return { ...at, inComment: !line.includes('-->') };
  if (at.fence) return closesTopLevelFence(line, at.fence) ? { ...at, fence: null, afterEnd: true } : at;
  if (!line.trim()) return { ...at, afterBlank: true, mayDefine: true, defines: false };
  const item = LIST_ITEM.exec(line)?.[0];
  const itemIndent = item && (!at.itemIndent || indentOf(line) < at.itemIndent) ? item.length : at.itemIndent;
  const defining = definitionIn(line, at) !== '';
  const opensDetails = DETAILS.test(line) && isOutsideList(line, at);
  const details = at.details > 0 || opensDetails ? detailsAfter(line, at.details) : 0;
  return {
    ...at,
    fence: fenceOutsideList(line, at),
    afterEnd: at.details > 0 && details === 0,
    afterBlank: false,
    mayDefine: defining,
    defines: defining && !NOTE.test(line),
    inComment: COMMENT.test(line) && !line.includes('-->'),
    details,
    itemIndent,
  };
}

/** A fence within a list ends with it at the latest, so only the others can reach over the next blocks. */
const fenceOutsideList = (line: string, at: Progress) => (isOutsideList(line, at) ? topLevelFence(line) : null);

const isOutsideList = (line: string, { itemIndent }: Progress) => indentOf(line) < (itemIndent || CODE_INDENT);

/** What a line adds to the definitions. All lines after the first are taken: the parser knows which of them belong to it. */
function definitionIn(line: string, { fence, inComment, mayDefine, defines }: Progress): string {
  if (fence || inComment || !mayDefine || !line.trim()) return '';
  if (defines) return `\n${line.replace(/^[ \t>]+/, '')}`;
  const definition = DEFINITION.exec(line)?.[1];
  return definition ? `\n\n${definition}` : '';
}

const indentOf = (line: string) => line.length - line.trimStart().length;
