/** Those of the messages themselves. */
const TEXT_ROOTS = '[data-find-text]';
const NOT_TEXT = new Set(['svg', 'button', 'style', 'script']);
const SKIPPED = 'data-find-skip';
/** No match goes from one into another. */
const BLOCKS = new Set(['p', 'li', 'td', 'th', 'pre', 'blockquote', 'div', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6']);
/** Stands for the end of a line of code, which nobody can type. */
const LINE_END = '\0';

export interface FindMatch {
  /** Thousands of live ones would slow down every change of the page. */
  readonly range: StaticRange;
  readonly root: Element;
  /** Its number among all matches of the root. */
  readonly ordinal: number;
}

interface TextPiece {
  readonly node: Node;
  readonly text: string;
  readonly block: Element;
}

/** Pieces that follow each other in one block. */
interface TextRun {
  readonly pieces: readonly TextPiece[];
  readonly folded: string;
}

export interface ChatText {
  /** In their order. */
  findMatches(query: string): readonly FindMatch[];
  /** Has what has changed read anew by the next search. */
  forget(records: readonly MutationRecord[]): void;
}

/** The text of all messages in a feed. */
export function createChatText(feed: Element): ChatText {
  const known = new WeakMap<Element, readonly TextRun[]>();
  let roots: readonly Element[] | null = null;
  return {
    findMatches(query) {
      const needle = fold(query);
      const matches: FindMatch[] = [];
      if (needle === '') return matches;
      roots ??= [...feed.querySelectorAll(TEXT_ROOTS)];
      for (const root of roots) {
        const runs = known.get(root) ?? readRuns(root);
        known.set(root, runs);
        let ordinal = 0;
        for (const run of runs) ordinal = matchesInRun(run, needle, root, matches, ordinal);
      }
      return matches;
    },
    forget(records) {
      for (const { target, addedNodes, removedNodes } of records) {
        if ([...addedNodes, ...removedNodes].some((node) => node instanceof Element)) roots = null;
        const root = (target instanceof Element ? target : target.parentElement)?.closest(TEXT_ROOTS);
        if (root) known.delete(root);
      }
    },
  };
}

/** As long as the text itself, so that a place in it is one in the text. */
function fold(text: string): string {
  const lower = text.toLowerCase();
  return (lower.length === text.length ? lower : lowerUnits(text)).replace(/\p{White_Space}/gu, ' ');
}

function lowerUnits(text: string): string {
  const units = text.split('').map((unit) => {
    const lower = unit.toLowerCase();
    return lower.length === 1 ? lower : unit;
  });
  return units.join('');
}

function readRuns(root: Element): readonly TextRun[] {
  const pieces: TextPiece[] = [];
  collect(root, root, pieces);
  const runs: TextRun[] = [];
  for (let start = 0, end = 0; start < pieces.length; start = end) {
    const block = pieces[start]?.block;
    while (pieces[end]?.block === block && end < pieces.length) end += 1;
    const run = pieces.slice(start, end);
    const text = run.map((piece) => piece.text).join('');
    const isCode = block?.closest('pre') != null;
    runs.push({ pieces: run, folded: fold(isCode ? text.replaceAll('\n', LINE_END) : text) });
  }
  return runs;
}

function collect(element: Element, block: Element, into: TextPiece[]): void {
  for (let child = element.firstChild; child; child = child.nextSibling) {
    if (child instanceof Text) into.push({ node: child, text: child.data, block });
    else if (child instanceof HTMLBRElement) into.push({ node: child, text: '', block: child });
    else if (child instanceof Element && !NOT_TEXT.has(child.localName) && !child.hasAttribute(SKIPPED)) {
      collect(child, BLOCKS.has(child.localName) ? child : block, into);
    }
  }
}

/** Adds the matches in a run, and gives the number of the next one. */
function matchesInRun(
  { pieces, folded }: TextRun,
  needle: string,
  root: Element,
  into: FindMatch[],
  ordinalFrom: number,
): number {
  let ordinal = ordinalFrom;
  let index = 0;
  let before = 0;
  /** Where in the page a place of the run is: in the first piece that reaches so far. Each place is behind the last. */
  const placeOf = (place: number, reach: number) => {
    for (let piece = pieces[index]; piece && before + piece.text.length < reach; piece = pieces[index]) {
      before += piece.text.length;
      index += 1;
    }
    return [pieces[index]?.node ?? root, place - before] as const;
  };
  for (let at = folded.indexOf(needle); at !== -1; at = folded.indexOf(needle, at + needle.length)) {
    const [startContainer, startOffset] = placeOf(at, at + 1);
    const end = at + needle.length;
    const [endContainer, endOffset] = placeOf(end, end);
    into.push({ range: new StaticRange({ startContainer, startOffset, endContainer, endOffset }), root, ordinal });
    ordinal += 1;
  }
  return ordinal;
}
